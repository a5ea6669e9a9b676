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
      Caption = 'Change, repair or remove'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = '$TITLE$ is installed on this computer. What would you like to do?'
    end
  end
  object HeaderLine: TBevel
    Left = 0
    Top = 62
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Modify: TRzRadioButton
    Left = 20
    Top = 86
    Width = 520
    Height = 20
    Caption = '&Change'
    Font.Style = [fsBold]
    Hint = 'MODIFY'
    TabOrder = 1
    OnClick = RadioButton1Click
  end
  object ModifyText: TLabel
    Left = 40
    Top = 108
    Width = 500
    Height = 32
    WordWrap = True
    Caption = 'Choose other components.'
  end
  object Repair: TRzRadioButton
    Left = 20
    Top = 156
    Width = 520
    Height = 20
    Caption = '&Repair'
    Font.Style = [fsBold]
    Hint = 'REPAIR'
    TabOrder = 2
    OnClick = RadioButton1Click
  end
  object RepairText: TLabel
    Left = 40
    Top = 178
    Width = 500
    Height = 32
    WordWrap = True
    Caption = 'Install all files and settings again that are missing or damaged.'
  end
  object Remove: TRzRadioButton
    Left = 20
    Top = 226
    Width = 520
    Height = 20
    Caption = 'Re&move'
    Font.Style = [fsBold]
    Hint = 'REMOVE'
    TabOrder = 3
    OnClick = RadioButton1Click
  end
  object RemoveText: TLabel
    Left = 40
    Top = 248
    Width = 500
    Height = 32
    WordWrap = True
    Caption = 'Take $TITLE$ off this computer. Your scanned pages stay.'
  end
  object FooterLine: TBevel
    Left = 0
    Top = 325
    Width = 560
    Height = 1
    Shape = bsTopLine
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
