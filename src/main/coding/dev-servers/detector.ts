import { pause } from '../../../shared/util/pause.ts'
import { isServing } from './probe.ts'
import { extractDevServerUrl } from './server-url.ts'

const READY_WAIT_MS = 30_000
const READY_POLL_MS = 1000
/** A colour code in the JSON of a transcript, which can stand within an address. */
const JSON_COLOUR = /\\u001b\[[\d;]*m/gi
/** A path in a row of a transcript, which is JSON. */
const WORKING_FOLDER = /"cwd":("(?:[^"\\]|\\.)*")/g

interface DetectedServer {
  url: string
  port: number
  transcriptFile: string
  projectPath?: string
}

interface DetectorDeps {
  /** Whether Jarn gave work to a coding agent lately. */
  isTaskActive(): boolean
  onReady(server: DetectedServer, isTaskBacked: boolean): void
  /** The project in which the agent worked near a position of its transcript; empty when that is unknown. */
  projectNear?(transcript: string, position: number): string
  probe?(url: string): Promise<boolean>
  sleep?(ms: number): Promise<unknown>
}

/** The working folder that the row nearest to a position names. */
function folderNear(text: string, position: number): string | undefined {
  const [nearest] = [...text.matchAll(WORKING_FOLDER)].sort(
    (a, b) => Math.abs(a.index - position) - Math.abs(b.index - position),
  )
  try {
    return nearest && JSON.parse(nearest[1]!)
  } catch {
    return undefined
  }
}

/** Finds the dev servers that transcripts announce. Each address is handled once. */
export function createDevServerDetector(deps: DetectorDeps) {
  const { isTaskActive, onReady, projectNear, probe = isServing, sleep = pause } = deps
  const handled = new Set<string>()

  async function isReady(url: string): Promise<boolean> {
    for (let waited = 0; waited < READY_WAIT_MS; waited += READY_POLL_MS) {
      if (await probe(url).catch(() => false)) return true
      await sleep(READY_POLL_MS)
    }
    return false
  }

  return async function ingest(transcript: string, transcriptFile: string): Promise<void> {
    const text = transcript.replace(JSON_COLOUR, '')
    const found = extractDevServerUrl(text)
    if (!found || handled.has(found.url)) return
    const { url, port, urlIndex } = found
    handled.add(url)
    const isTaskBacked = isTaskActive()
    const projectPath = projectNear?.(text, urlIndex) || folderNear(text, urlIndex)
    const log = (line: string) => console.log(`[jarn-devserver] ${line}`)
    if (!isTaskBacked) log(`observing(no-jarn-task) ${url} — list only, no navigate, no chip`)
    log(
      `detected ${url} (port ${port}, ${isTaskBacked ? 'jarn task active' : 'observed'}) — waiting for ready`,
    )
    if (!(await isReady(url))) return log(`suppressed(never-ready) ${url} — no response within 30s`)
    log(`ready ${url}`)
    log(
      isTaskBacked
        ? `suppressed(auto-nav-disabled) ${url} — showing chip only`
        : `suppressed(no-jarn-task) ${url} — listed only`,
    )
    onReady({ url, port, transcriptFile, ...(projectPath && { projectPath }) }, isTaskBacked)
  }
}
