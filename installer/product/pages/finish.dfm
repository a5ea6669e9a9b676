object Page: TForm
  BorderStyle = bsDialog
  Caption = '$TITLE$ Setup'
  ClientWidth = 560
  ClientHeight = 380
  Font.Name = 'MS Shell Dlg'
  Font.Height = -12
  Position = poScreenCenter
  object Side: TPanel
    Left = 0
    Top = 0
    Width = 168
    Height = 325
    BevelOuter = bvNone
    Color = $00905717
    object PageLine1: TShape
      Left = 66
      Top = 72
      Width = 36
      Height = 3
      Brush.Color = $00E8C8A0
      Pen.Style = psClear
    end
    object PageLine2: TShape
      Left = 66
      Top = 80
      Width = 36
      Height = 3
      Brush.Color = $00E8C8A0
      Pen.Style = psClear
    end
    object PageLine3: TShape
      Left = 66
      Top = 88
      Width = 24
      Height = 3
      Brush.Color = $00E8C8A0
      Pen.Style = psClear
    end
    object Paper: TShape
      Left = 58
      Top = 62
      Width = 52
      Height = 50
      Brush.Color = clWhite
      Pen.Style = psClear
    end
    object Light: TShape
      Left = 48
      Top = 122
      Width = 72
      Height = 3
      Brush.Color = $0080F0A0
      Pen.Style = psClear
    end
    object Lamp: TShape
      Left = 112
      Top = 134
      Width = 6
      Height = 6
      Shape = stCircle
      Brush.Color = $0080F0A0
      Pen.Style = psClear
    end
    object Body: TShape
      Left = 36
      Top = 108
      Width = 96
      Height = 40
      Shape = stRoundRect
      Brush.Color = $00704010
      Pen.Style = psClear
    end
    object TrayPage: TShape
      Left = 50
      Top = 152
      Width = 68
      Height = 4
      Brush.Color = clWhite
      Pen.Style = psClear
    end
    object Tray: TShape
      Left = 40
      Top = 158
      Width = 88
      Height = 5
      Shape = stRoundRect
      Brush.Color = $00704010
      Pen.Style = psClear
    end
    object Product: TLabel
      Left = 14
      Top = 186
      Width = 140
      Height = 48
      WordWrap = True
      Caption = '$TITLE$'
      Font.Color = clWhite
      Font.Height = -17
      Font.Style = [fsBold]
      Alignment = taCenter
    end
    object Version: TLabel
      Left = 14
      Top = 238
      Width = 140
      Height = 16
      WordWrap = True
      Caption = '$VERSION$'
      Font.Color = $00E8C8A0
      Alignment = taCenter
    end
  end
  object Body: TPanel
    Left = 168
    Top = 0
    Width = 392
    Height = 325
    BevelOuter = bvNone
    Color = clWhite
    object Title: TLabel
      Left = 24
      Top = 26
      Width = 344
      Height = 48
      WordWrap = True
      Caption = 'All done'
      Font.Height = -20
      Font.Style = [fsBold]
    end
    object Text: TLabel
      Left = 24
      Top = 88
      Width = 344
      Height = 48
      WordWrap = True
      Caption = '$TITLE$ is ready for use.'
    end
    object Hint: TLabel
      Left = 24
      Top = 140
      Width = 344
      Height = 48
      WordWrap = True
      Caption = 'Connect your scanner and switch it on. Then start "Scan documents", choose the scanner there, and scan your first page.'
    end
    object Run: TRzCheckBox
      Left = 24
      Top = 204
      Width = 344
      Height = 22
      Caption = '&Start "Scan documents" now'
      Hint = 'RUNAPP'
      TabOrder = 1
      OnClick = CheckBox1Click
    end
  end
  object FooterLine: TBevel
    Left = 0
    Top = 325
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Next: TButton
    Left = 448
    Top = 339
    Width = 92
    Height = 27
    Caption = '&Finish'
    Default = True
    TabOrder = 100
    Tag = 1
    OnClick = Button1Click
  end
end
