/** The full path, so that no other program named PowerShell is run. */
export const powerShellPath = () =>
  `${process.env.SystemRoot ?? 'C:\\Windows'}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`
