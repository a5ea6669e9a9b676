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
      Caption = 'Folder'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = 'Where should $TITLE$ be installed?'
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
    Top = 88
    Width = 520
    Height = 16
    Caption = 'Install to this &folder:'
  end
  object Folder: TEdit
    Left = 20
    Top = 108
    Width = 396
    Height = 23
    Hint = 'TARGETDIR'
    TabOrder = 1
    Tag = 2
    OnChange = Edit1Change
  end
  object Browse: TButton
    Left = 424
    Top = 107
    Width = 116
    Height = 25
    Caption = 'B&rowse...'
    TabOrder = 2
    Tag = 4
    OnClick = Button1Click
  end
  object RequiredLabel: TLabel
    Left = 20
    Top = 160
    Width = 180
    Height = 16
    Caption = 'Space required:'
  end
  object Required: TStaticText
    Left = 220
    Top = 160
    Width = 160
    Height = 16
    Caption = ''
    Tag = 4
  end
  object FreeLabel: TLabel
    Left = 20
    Top = 182
    Width = 180
    Height = 16
    Caption = 'Space available:'
  end
  object Free: TStaticText
    Left = 220
    Top = 182
    Width = 160
    Height = 16
    Caption = ''
    Tag = 5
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
    Caption = '&Next'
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
