/*
 * Decides whether a worker may make a tool call: null lets it through, and a text says why not and
 * often what to do instead. The tool's name is judged first, then an artifact path given to a file
 * tool, then the place of a write, and last the use of the pointer in the user's own browser. All
 * that a decision needs comes in with the call, and nothing is kept between calls.
 */
import { isAbsolute, resolve } from 'node:path'
import type { CrewSurface } from '../../../shared/tasks/task.ts'
import { isWorkerToolName } from '../../../shared/tasks/worker-tools/table.ts'
import type { JsonObject } from '../../../shared/util/json.ts'
import { isInside } from '../../tasks/is-inside.ts'
import type { CrewRules } from '../contract/worker-rules.ts'
import { crewArtifactTarget, ownFolder, parseCrewArtifactPath } from './artifact-paths.ts'

const NOT_YOUR_JOB = 'This is not part of your job.'
const REFUSED: Readonly<Record<string, string>> = {
  desk: `${NOT_YOUR_JOB} Crew workers never use Jarn Desk; work through your own surfaces.`,
  agent_sessions: `${NOT_YOUR_JOB} Other agent sessions belong to the user.`,
}
const CONNECTED = `${NOT_YOUR_JOB} Connector tools are not available inside a crew; leave that step for the lead and say so in your report.`

/** Each is also the name of the tool that works with it. */
const SURFACES: readonly CrewSurface[] = ['browser', 'terminal', 'simulator']
const CONNECTOR_TOOLS = new Set(['find_tools', 'call_tool'])
const PATH_TOOLS = new Set(['list_files', 'read_file', 'search', 'write_file'])

/** The user reads it among the steps that were skipped. */
const notMouseFree = (reason: string): string =>
  `${reason}. If there is no other way, leave that step out and say so in your report.`

function toolRefusal(tool: string, surfaces: readonly CrewSurface[]): string | null {
  // Only the table's own keys count. A tool named "constructor" would otherwise get an inherited
  // function as its refusal.
  if (Object.hasOwn(REFUSED, tool)) return REFUSED[tool]!
  const surface = SURFACES.find((name) => name === tool)
  if (surface) return surfaces.includes(surface) ? null : NOT_YOUR_JOB
  // The connector tools are refused even if they are known worker tools, and an unknown name gets
  // the same answer.
  return isWorkerToolName(tool) && !CONNECTOR_TOOLS.has(tool) ? null : CONNECTED
}

type Place = Parameters<CrewRules['crewToolRefusal']>[3]

function writeRefusal(
  path: string,
  ownWorkerId: string,
  { writer, artifactDir, workspacePath }: Place,
): string | null {
  const outside = `Write only into your own artifact folder (${ownFolder(ownWorkerId)}); another worker holds the crew workspace.`
  const artifact = parseCrewArtifactPath(path)
  if (artifact) {
    const isOwn = 'rest' in artifact && artifact.workerId === ownWorkerId && artifact.rest !== ''
    return isOwn ? null : outside
  }
  // The worker may also give the real path of its own folder. This comes before the check for the
  // writer, because the folder is open to its worker in either role.
  if (isAbsolute(path) && isInside(artifactDir, path)) return null
  if (!writer) return outside
  // A relative path counts from the crew's copy, and an absolute one is taken as it is. With the
  // copy at "/crews/1/workspace/checkout", "../other/app.ts" becomes
  // "/crews/1/workspace/other/app.ts" and is refused.
  return isInside(workspacePath, resolve(workspacePath, path))
    ? null
    : `"${path}" is outside the crew workspace.`
}

/** In the user's own browser, what needs the real pointer would take it from the user. */
function browserRefusal({ action, selector, x, y }: JsonObject): string | null {
  if (action === 'upload')
    return notMouseFree('Uploading a file needs the file picker in your browser window')
  // A selector wins over coordinates, so a click with both is allowed. Without one, a single
  // coordinate is enough to count as a point.
  const isAtPoint = typeof selector !== 'string' && (x !== undefined || y !== undefined)
  return (action === 'click' || action === 'type') && isAtPoint
    ? notMouseFree(
        'Clicking at a screen point in your browser window needs the real cursor; use a CSS selector',
      )
    : null
}

const crewToolRefusal: CrewRules['crewToolRefusal'] = (tool, input, { workerId, surfaces }, place) => {
  const refusal = toolRefusal(tool, surfaces)
  if (refusal) return refusal
  const { path } = input
  if (PATH_TOOLS.has(tool) && typeof path === 'string') {
    const artifact = parseCrewArtifactPath(path)
    // Applies to reading as well as writing, and gives the parser's own reason, which is more
    // exact than the general refusal of a write.
    if (artifact && 'error' in artifact) return artifact.error
    if (tool === 'write_file') return writeRefusal(path, workerId, place)
  }
  return tool === 'browser' && place.browserMode === 'user' ? browserRefusal(input) : null
}

/** Keep a worker to its own surfaces and files, and away from the user's screen. */
export const crewRules: CrewRules = { crewToolRefusal, artifactTarget: crewArtifactTarget }
