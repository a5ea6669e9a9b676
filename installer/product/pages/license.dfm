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
      Caption = 'Licence agreement'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = 'Please read the terms under which you may use $TITLE$.'
    end
  end
  object HeaderLine: TBevel
    Left = 0
    Top = 62
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Terms: TRichEdit
    Left = 20
    Top = 78
    Width = 520
    Height = 202
    Color = clWindow
    ReadOnly = True
    TabOrder = 1
    Tag = 2
  end
  object Accept: TRzCheckBox
    Left = 20
    Top = 290
    Width = 520
    Height = 22
    Caption = 'I &accept the terms of the licence agreement'
    Hint = 'LICENSE'
    TabOrder = 2
    OnClick = CheckBox1Click
  end
  object FooterLine: TBevel
    Left = 0
    Top = 325
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Back: TButton
    Left = 252
    Top = 339
    Width = 92
    Height = 27
    Caption = '&Back'
    TabOrder = 101
    Tag = 2
    OnClick = Button1Click
  end
  object Next: TButton
    Left = 352
    Top = 339
    Width = 92
    Height = 27
    Caption = '&Next'
    Default = True
    TabOrder = 100
    Tag = 1
    OnClick = Button1Click
    Enabled = False
  end
  object Cancel: TButton
    Left = 454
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
