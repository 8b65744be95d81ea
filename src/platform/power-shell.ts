/** Windows' own PowerShell, and no other program of that name. */
export const powerShellPath = () =>
  `${process.env.SystemRoot ?? 'C:\\Windows'}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`
