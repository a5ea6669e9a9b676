object Page: TForm
  BorderStyle = bsDialog
  Caption = '$TITLE$ Setup'
  ClientWidth = 560
  ClientHeight = 380
  Font.Name = 'MS Shell Dlg'
  Font.Height = -12
  Position = poScreenCenter
  object Header: TPanel
    Left = 0
    Top = 0
    Width = 560
    Height = 62
    BevelOuter = bvNone
    Color = clWhite
    object Title: TLabel
      Left = 20
      Top = 11
      Width = 500
      Height = 20
      Caption = 'Please wait'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = 'Setup is working on $TITLE$. This takes a few moments.'
    end
  end
  object HeaderLine: TBevel
    Left = 0
    Top = 62
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Step: TStaticText
    Left = 20
    Top = 118
    Width = 520
    Height = 32
    WordWrap = True
    Caption = ''
    AutoSize = False
    Tag = 1
  end
  object Progress: TProgressBar
    Left = 20
    Top = 156
    Width = 520
    Height = 18
    Tag = 1
  end
  object FooterLine: TBevel
    Left = 0
    Top = 325
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Cancel: TButton
    Left = 448
    Top = 339
    Width = 92
    Height = 27
    Caption = 'Cancel'
    Cancel = True
    TabOrder = 102
    Tag = 3
    OnClick = Button1Click
  end
end
