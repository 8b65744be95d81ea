# electron-builder adds this to the installer for Windows. An update runs the uninstaller too.
!macro customUnInstall
  ${ifNot} ${isUpdated}
    # Jarn registers itself in these places when it runs.
    DeleteRegValue HKCU "Software\Microsoft\Windows\CurrentVersion\Run" "${APP_ID}"
    DeleteRegValue HKCU "Software\Microsoft\Windows\CurrentVersion\Explorer\StartupApproved\Run" "${APP_ID}"
    DeleteRegKey HKCU "Software\Classes\jarn"
  ${endIf}
!macroend
