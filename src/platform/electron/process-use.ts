/*
 * Joins Electron's metrics for the application's processes with the pages drawn in them, matched
 * by operating-system process id. A process that draws no page gets an empty list, and pages that
 * share a process are listed together under it.
 */
import { app, BrowserWindow, type WebContents, webContents } from 'electron'
import type { DrawnPage, ProcessUse } from '../application.ts'

/** Returns nothing for a page that is being destroyed. */
function drawnPage(contents: WebContents): { pid: number; page: DrawnPage }[] {
  try {
    // Contents that no BrowserWindow owns still count as a page, with an address but no window.
    const owner = BrowserWindow.fromWebContents(contents)
    const window = owner ? { title: owner.getTitle(), visible: owner.isVisible() } : undefined
    return [{ pid: contents.getOSProcessId(), page: { address: contents.getURL(), window } }]
  } catch {
    return []
  }
}

export function processUse(): ProcessUse[] {
  const drawn = webContents.getAllWebContents().flatMap(drawnPage)
  return app.getAppMetrics().map(({ pid, type, cpu, memory }) => ({
    pid,
    type,
    cpuPercent: cpu?.percentCPUUsage ?? 0,
    workingSetKb: memory?.workingSetSize ?? 0,
    pages: drawn.filter((each) => each.pid === pid).map(({ page }) => page),
  }))
}
