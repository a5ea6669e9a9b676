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
      Caption = 'Components'
      Font.Height = -15
      Font.Style = [fsBold]
    end
    object Subtitle: TLabel
      Left = 20
      Top = 34
      Width = 520
      Height = 16
      Caption = 'Which parts of $TITLE$ do you need?'
    end
  end
  object HeaderLine: TBevel
    Left = 0
    Top = 62
    Width = 560
    Height = 1
    Shape = bsTopLine
  end
  object Components: TTreeView
    Left = 20
    Top = 78
    Width = 320
    Height = 214
    TabOrder = 1
    Tag = 1
    OnChange = TreeView1Change
    OnMouseUp = TreeView1MouseUp
    OnKeyUp = TreeView1KeyUp
  end
  object About: TGroupBox
    Left = 352
    Top = 72
    Width = 188
    Height = 220
    Caption = 'Description'
    object Description: TStaticText
      Left = 12
      Top = 22
      Width = 164
      Height = 130
      WordWrap = True
      Caption = ''
      AutoSize = False
      Tag = 2
    end
    object SizeLabel: TLabel
      Left = 12
      Top = 160
      Width = 64
      Height = 16
      Caption = 'Size:'
    end
    object Size: TStaticText
      Left = 80
      Top = 160
      Width = 100
      Height = 16
      Caption = ''
      Tag = 3
    end
    object TotalLabel: TLabel
      Left = 12
      Top = 182
      Width = 64
      Height = 16
      Caption = 'Required:'
    end
    object Total: TStaticText
      Left = 80
      Top = 182
      Width = 100
      Height = 16
      Caption = ''
      Tag = 4
    end
  end
  object Help: TLabel
    Left = 20
    Top = 298
    Width = 520
    Height = 16
    Caption = 'Click the box of a part for its choices, or press Space to choose it or to leave it out.'
  end
  object IsInstalled: TLabel
    Left = 20
    Top = 346
    Width = 60
    Height = 16
    Caption = '$MAINTENANCE$'
    Visible = False
  end
  object AddedLabel: TLabel
    Left = 20
    Top = 346
    Width = 60
    Height = 16
    Caption = 'Additional:'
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
