/*
 * Serialises a diagnostic report as indented JSON, writes it to the logs folder and then asks the
 * system to reveal the file. A failed write ends in `ok: false`, while a failed reveal is only
 * logged, because the file exists by then.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Platform } from '../../../platform/platform.ts'
import type { DiagReportResult } from '../../../shared/ipc/diagnostics.ts'
import type { DiagReport } from './body.ts'

/** Writes a report into the logs folder and shows the file, for the user to send. */
export async function saveReport(
  report: DiagReport,
  { application, os }: Pick<Platform, 'application' | 'os'>,
): Promise<DiagReportResult> {
  const { logs } = application.paths
  // Windows allows no colon in a file name, so `10:20:30.500` becomes `10-20-30-500`.
  const path = join(logs, `problem-report-${report.generatedAt.replace(/[:.]/g, '-')}.json`)
  const body = JSON.stringify(report, null, 2)
  // Counted before the write, so that both outcomes can report the numbers.
  const written = { events: report.events.length, bytes: Buffer.byteLength(body) }
  try {
    await mkdir(logs, { recursive: true })
    await writeFile(path, body, { mode: 0o600 })
  } catch (error) {
    console.warn('[jarn-desktop] the problem report was not saved:', error)
    return { ok: false, ...written, error: 'not-saved' }
  }
  console.log(`[jarn-desktop] problem report → ${path} (${written.events} events)`)
  await os
    .showInFolder(path)
    .catch((error) => console.warn('[jarn-desktop] the problem report was not shown:', error))
  return { ok: true, saved: true, ...written }
}
