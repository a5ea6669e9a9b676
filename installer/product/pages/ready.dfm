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
      Caption = 'Ready'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = 'Everything is set: $TITLE$ can be installed now.'
    end
  end
  object HeaderLine: TBevel
    Left = 0
    Top = 62
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object FolderLabel: TLabel
    Left = 20
    Top = 82
    Width = 100
    Height = 16
    Caption = 'Folder:'
  end
  object Folder: TLabel
    Left = 130
    Top = 82
    Width = 410
    Height = 32
    WordWrap = True
    Caption = '$TARGETDIR$'
  end
  object RequiredLabel: TLabel
    Left = 20
    Top = 116
    Width = 104
    Height = 16
    Caption = 'Space required:'
  end
  object Required: TStaticText
    Left = 130
    Top = 116
    Width = 200
    Height = 16
    Caption = ''
    Tag = 4
  end
  object ComponentsLabel: TLabel
    Left = 20
    Top = 146
    Width = 104
    Height = 16
    Caption = 'Components:'
  end
  object Components: TMemo
    Left = 130
    Top = 144
    Width = 410
    Height = 132
    ReadOnly = True
    TabOrder = 103
    Tag = 3
  end
  object Hint: TLabel
    Left = 20
    Top = 284
    Width = 520
    Height = 32
    WordWrap = True
    Caption = 'Click Install to begin, or Back to change your choices.'
  end
  object IsInstalled: TLabel
    Left = 20
    Top = 346
    Width = 60
    Height = 16
    Caption = '$MAINTENANCE$'
    Visible = False
  end
  object ChangeSubtitle: TLabel
    Left = 20
    Top = 346
    Width = 60
    Height = 16
    Caption = 'Everything is set: $TITLE$ can be changed now.'
    Visible = False
  end
  object ChangeLabel: TLabel
    Left = 20
    Top = 346
    Width = 60
    Height = 16
    Caption = 'Additional space:'
    Visible = False
  end
  object FooterLine: TBevel
    Left = 0
    Top = 325
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Back: TButton
    Left = 244
    Top = 339
    Width = 92
    Height = 27
    Caption = '&Back'
    TabOrder = 101
    Tag = 2
    OnClick = Button1Click
  end
  object Next: TButton
    Left = 346
    Top = 339
    Width = 92
    Height = 27
    Caption = '&Install'
    Default = True
    TabOrder = 100
    Tag = 1
    OnClick = Button1Click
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
