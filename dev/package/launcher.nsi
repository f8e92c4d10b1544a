; Lessora.exe: starts the current version and ends. Node is a console program; started from here, its console is hidden.
Target amd64-unicode
Name "Lessora"
OutFile "${FILE}"
Icon "${ICON}"
RequestExecutionLevel user
SilentInstall silent

Section
  FileOpen $0 "$EXEDIR\current" r
  FileRead $0 $1
  FileClose $0
  StrCpy $1 "$EXEDIR\versions\$1"
  ExecShell "open" "$1\node.exe" '"$1\app\entry.mjs"' SW_HIDE
  IfErrors 0 +2
    MessageBox MB_ICONSTOP "Lessora không khởi động được. Cài lại Lessora; dữ liệu của thầy cô vẫn còn nguyên."
SectionEnd
