/*
 * Decides whether a downloaded installer has a valid Windows signature from an expected publisher.
 * The publisher list and the file's location are checked first; then a fixed PowerShell script
 * examines the file and prints one line of JSON. That report has to name the same file, carry
 * status 0 and match a publisher. Problems come back as verdicts rather than thrown errors:
 * refused for a finding against the file or the list, failed when the check itself could not be
 * completed.
 */
import { win32 } from 'node:path'
import { z } from 'zod'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { INSTALLER_FILE_NAME } from './feed-files.ts'
import { publisherMatches } from './publisher-matches.ts'

interface SignatureVerdict {
  /** Null when the installer is accepted. */
  reason: string | null
  /** The check could not be completed on this machine, which says nothing about the file. */
  transient: boolean
}

interface SignatureCheck {
  os: Pick<OperatingSystem, 'run'>
  /** The folder that the update client downloads into. */
  cacheDir: string
  /**
   * Searched for the system folder and for every spelling of the module path variable; process.env
   * when left out.
   */
  environment?: Record<string, string | undefined>
}

const SIGNATURE_TIMEOUT_MS = 5 * 60_000
const SIGNATURE_MAX_BYTES = 1024 * 1024

/**
 * The text is constant and takes the path from the environment with -LiteralPath, so quotes or
 * brackets in a file name are not interpreted. Errors end the script instead of leaving a
 * half-filled report. Progress is silenced because any text on stderr counts as a failed check.
 */
const SIGNATURE_SCRIPT = [
  "$ProgressPreference = 'SilentlyContinue'",
  "$ErrorActionPreference = 'Stop'",
  '$signature = Get-AuthenticodeSignature -LiteralPath $env:JARN_UPDATE_FILE',
  "$subject = ''",
  'if ($signature.SignerCertificate) { $subject = [string]$signature.SignerCertificate.Subject }',
  '$report = New-Object PSObject -Property @{',
  '  Status = [int]$signature.Status',
  '  Path = [string]$signature.Path',
  '  Subject = $subject',
  '}',
  // The console's own encoding would lose letters of the path.
  '$bytes = (New-Object Text.UTF8Encoding $false).GetBytes((ConvertTo-Json -Compress -InputObject $report))',
  '$output = [Console]::OpenStandardOutput()',
  '$output.Write($bytes, 0, $bytes.Length)',
  '$output.Flush()',
].join('\n')
/**
 * PowerShell expects -EncodedCommand as base64 of UTF-16LE text, which also avoids quoting the
 * script.
 */
const SIGNATURE_SCRIPT_ENCODED = Buffer.from(SIGNATURE_SCRIPT, 'utf16le').toString('base64')

/**
 * Status must be a whole number; a word such as "Valid" makes the answer unreadable.
 */
const signatureReport = z.object({ Status: z.int(), Path: z.string(), Subject: z.string() })

interface SignatureReport {
  /** 0 is a valid signature. */
  status: number
  path: string
  /** Empty for an unsigned file. */
  subject: string
}

function parseSignatureOutput(output: string): SignatureReport | null {
  const text = output.replace(/^\uFEFF/, '').trim()
  // A line break that survives the trim means more than the one report was printed, so none of it
  // is used.
  if (/[\r\n]/.test(text)) return null
  try {
    const { Status, Path, Subject } = signatureReport.parse(JSON.parse(text))
    return { status: Status, path: Path, subject: Subject }
  } catch {
    return null
  }
}

/** Whether the path is a plain installer that lies directly in the folder. */
function installerFileAllowed(installer: string, cacheDir: string): boolean {
  if (!win32.isAbsolute(installer) || !win32.isAbsolute(cacheDir)) return false
  // Resolving comes before the comparison, so a path that leaves the folder through ".." is judged
  // by where it ends up. Case is ignored, as Windows does for paths.
  const { dir, base } = win32.parse(win32.resolve(installer))
  return INSTALLER_FILE_NAME.test(base) && dir.toLowerCase() === win32.resolve(cacheDir).toLowerCase()
}

const refused = (reason: string): SignatureVerdict => ({ reason, transient: false })
const failed = (reason: string): SignatureVerdict => ({ reason, transient: true })

/** Asks Windows to verify a downloaded installer's signature. */
export async function checkInstallerSignature(
  publisherNames: readonly string[],
  installer: string,
  { os, cacheDir, environment = process.env }: SignatureCheck,
): Promise<SignatureVerdict> {
  try {
    if (!publisherNames.some((name) => name.trim())) return refused('no publisher to check against')
    if (!installerFileAllowed(installer, cacheDir)) {
      return refused('the downloaded file is not a plain installer in the update cache')
    }
    const path = win32.resolve(installer)
    const systemFolder = environment.SystemRoot ?? environment.SYSTEMROOT ?? 'C:\\Windows'
    // An absolute folder gives a full program path, so powershell.exe is not looked up by its bare
    // name.
    if (!win32.isAbsolute(systemFolder)) return failed('no system folder')

    const powerShell = win32.join(systemFolder, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
    const args = ['-NoProfile', '-NonInteractive', '-NoLogo', '-InputFormat', 'None', '-EncodedCommand']
    // Another module path could supply a different Get-AuthenticodeSignature.
    const modulePaths = Object.keys(environment).filter((name) => /^psmodulepath$/i.test(name))
    // A run that rejects, for example on a timeout, becomes a null exit code and so ends as "exit
    // none" below.
    const { code, stdout, stderr } = await os
      .run(powerShell, [...args, SIGNATURE_SCRIPT_ENCODED], {
        timeoutMs: SIGNATURE_TIMEOUT_MS,
        maxBytes: SIGNATURE_MAX_BYTES,
        environment: {
          ...Object.fromEntries(modulePaths.map((name) => [name, undefined])),
          JARN_UPDATE_FILE: path,
        },
      })
      .catch(() => ({ code: null, stdout: '', stderr: '' }))
    if (code !== 0) return failed(`the signature check did not finish (exit ${code ?? 'none'})`)
    if (stderr.trim()) return failed('the signature check wrote an error')

    const report = parseSignatureOutput(stdout)
    if (!report) return failed('the signature check gave no readable answer')
    // Ties the report to the requested file before its status and signer are used.
    if (win32.normalize(report.path).toLowerCase() !== path.toLowerCase()) {
      return refused('the signature check looked at another file')
    }
    // Comes before the publisher check, because the subject means nothing while the signature is
    // not valid.
    if (report.status !== 0) {
      return refused(`the installer's signature is not valid (status ${report.status})`)
    }
    if (!publisherMatches(report.subject, publisherNames)) {
      return refused(
        `the installer is signed by ${report.subject || 'nobody'}, not ${publisherNames.join(' | ')}`,
      )
    }
    return { reason: null, transient: false }
  } catch {
    return failed('the signature check failed')
  }
}
