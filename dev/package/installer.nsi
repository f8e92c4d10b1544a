; Installs Lessora for the current user. With /S it asks nothing. With /UNPACK it only puts the version's folder into the
; folder that /D= names: that is how the running application takes an update out of it.
Target amd64-unicode
ManifestDPIAware true
SetCompressor /SOLID lzma
SetCompressorDictSize 64
RequestExecutionLevel user

!include FileFunc.nsh
!include LogicLib.nsh
!include MUI2.nsh

!define ENTRY "Software\Microsoft\Windows\CurrentVersion\Uninstall\Lessora"
!define SHORTCUT "$SMPROGRAMS\Lessora.lnk"
!define REPLACE_AND_FLUSH 9

Name "Lessora"
OutFile "${FILE}"
BrandingText "Lessora ${VERSION}"
InstallDir "$LOCALAPPDATA\Programs\Lessora"
InstallDirRegKey HKCU "${ENTRY}" InstallLocation
AllowSkipFiles off
ShowInstDetails nevershow
ShowUninstDetails nevershow

!define MUI_ICON "${ICON}"
!define MUI_UNICON "${ICON}"
!insertmacro MUI_PAGE_INSTFILES
!define MUI_UNCONFIRMPAGE_TEXT_TOP "Lessora sẽ được gỡ khỏi máy này. Bài soạn và dữ liệu của thầy cô được giữ nguyên."
!insertmacro MUI_UNPAGE_CONFIRM
!insertmacro MUI_UNPAGE_INSTFILES
!insertmacro MUI_LANGUAGE Vietnamese

Var OnlyUnpack

; A program that runs cannot be opened for writing.
!macro RefuseWhileRunning
  FindFirst $0 $1 "$INSTDIR\versions\*"
  ${DoWhile} $1 != ""
    ${If} ${FileExists} "$INSTDIR\versions\$1\node.exe"
      ClearErrors
      FileOpen $2 "$INSTDIR\versions\$1\node.exe" a
      ${If} ${Errors}
        MessageBox MB_ICONEXCLAMATION "Lessora đang mở. Thoát Lessora rồi thử lại." /SD IDOK
        SetErrorLevel 2
        Quit
      ${EndIf}
      FileClose $2
    ${EndIf}
    FindNext $0 $1
  ${Loop}
  FindClose $0
!macroend

Function .onInit
  ${GetParameters} $0
  ${If} $0 == "/S /UNPACK"
    StrCpy $OnlyUnpack yes
  ${Else}
    !insertmacro RefuseWhileRunning
  ${EndIf}
FunctionEnd

Function Fail
  RMDir /r "$INSTDIR\unpacking"
  MessageBox MB_ICONSTOP "Không cài được Lessora. Kiểm tra ổ đĩa còn chỗ trống rồi thử lại." /SD IDOK
  SetErrorLevel 2
  Quit
FunctionEnd

Section
  SetDetailsPrint none
  SetAutoClose true
  ${If} $OnlyUnpack == yes
    SetOutPath "$INSTDIR\versions\${VERSION}"
  ${Else}
    RMDir /r "$INSTDIR\unpacking"
    SetOutPath "$INSTDIR\unpacking"
  ${EndIf}
  File /r "${HOME}/versions/${VERSION}/*"
  ${If} $OnlyUnpack == yes
    Return
  ${EndIf}

  SetOutPath "$INSTDIR"
  File "${HOME}/Lessora.exe"
  CreateDirectory "$INSTDIR\versions"
  RMDir /r "$INSTDIR\versions\${VERSION}"
  ; A virus scanner holds new files for a while.
  ${For} $0 1 60
    ClearErrors
    Rename "$INSTDIR\unpacking" "$INSTDIR\versions\${VERSION}"
    ${IfNot} ${Errors}
      ${Break}
    ${EndIf}
    Sleep 250
  ${Next}
  ${If} $0 > 60
    Call Fail
  ${EndIf}
  File /oname=current.new "${HOME}/current"
  System::Call 'kernel32::MoveFileExW(w "$INSTDIR\current.new", w "$INSTDIR\current", i ${REPLACE_AND_FLUSH}) i .r0'
  ${If} $0 = 0
    Call Fail
  ${EndIf}

  Delete "$INSTDIR\next"
  Delete "$INSTDIR\refused"

  WriteUninstaller "$INSTDIR\Uninstall.exe"
  CreateShortcut "${SHORTCUT}" "$INSTDIR\Lessora.exe"
  ; No version is named: updates would not keep it true.
  WriteRegStr HKCU "${ENTRY}" DisplayName "Lessora"
  WriteRegStr HKCU "${ENTRY}" Publisher "Velmora"
  WriteRegStr HKCU "${ENTRY}" DisplayIcon "$INSTDIR\Lessora.exe"
  WriteRegStr HKCU "${ENTRY}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${ENTRY}" UninstallString '"$INSTDIR\Uninstall.exe"'
  WriteRegDWORD HKCU "${ENTRY}" NoModify 1
  WriteRegDWORD HKCU "${ENTRY}" NoRepair 1
SectionEnd

Function .onInstSuccess
  ${IfNot} ${Silent}
    Exec '"$INSTDIR\Lessora.exe"'
  ${EndIf}
FunctionEnd

; Removes what was installed, by name. The teacher's data lies elsewhere, and stays.
Section Uninstall
  !insertmacro RefuseWhileRunning
  SetDetailsPrint none
  RMDir /r "$INSTDIR\versions"
  RMDir /r "$INSTDIR\unpacking"
  Delete "$INSTDIR\current*"
  Delete "$INSTDIR\next*"
  Delete "$INSTDIR\refused"
  Delete "$INSTDIR\Lessora.exe"
  Delete "$INSTDIR\Uninstall.exe"
  RMDir "$INSTDIR"
  Delete "${SHORTCUT}"
  DeleteRegKey HKCU "${ENTRY}"
SectionEnd
