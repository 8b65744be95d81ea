const WIN_SHELL = 'Windows PowerShell'
const QUOTED = /'[^']*'|"(?:`[\s\S]|[^"`])*"/g
const POSIX_FORM = /\|\s*(?:sudo\s+)?(?:sh|bash|zsh|dash|ksh|fish)\b|(?:^|[;&|])\s*sudo\s/i

/** Explains why a line can't run in the shell of Jarn's tabs on Windows. Null when it can. */
export function powershellMismatch(line: string): string | null {
  const plain = line.replace(QUOTED, (quoted) => quoted[0]! + quoted[0]!)
  const reason = POSIX_FORM.test(plain)
    ? 'this is a macOS/Linux shell command (it pipes into a POSIX shell or uses sudo)'
    : /&&|\|\|/.test(plain)
      ? 'Windows PowerShell 5.1 has no && or || between commands'
      : ''
  return reason
    ? `${reason}; Jarn's terminal on this computer is ${WIN_SHELL}. Use the Windows / PowerShell command from the docs page you read (an install: through npm or winget, never a script that is downloaded and run), and chain commands with ; instead of &&. Nothing ran.`
    : null
}
