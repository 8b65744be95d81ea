type Execution = 'isolated-background' | 'foreground'

/** What this computer offers right now. */
export interface SkillRuntime {
  platform: string
  arch: string
  /** Programs and abilities: "git", "node", "background-worker", "desktop-control", "foreground-browser". */
  tools: readonly string[]
  connections: Readonly<Record<string, 'connected' | 'missing'>>
  /** The system's permissions that are granted. */
  permissions: readonly string[]
  /** The user's desktop can be used now. */
  desktopAvailable: boolean
  online: boolean
  checkedAt: number
}

/** One way to run a procedure, with all that it needs. */
interface CapabilityPath {
  platforms: readonly string[]
  tools: readonly string[]
  permissions: readonly string[]
  execution: Execution
}

export interface SkillCapability {
  architectures: readonly string[]
  connections: readonly string[]
  /** The first that can run now is taken. */
  paths: readonly CapabilityPath[]
}

type Status = 'available-now' | 'needs-connection' | 'needs-desktop' | 'unsupported-here'

interface SkillAvailability {
  status: Status
  /** What the user must do first. */
  nextStep: string
}

const BEST_FIRST: readonly Status[] = ['available-now', 'needs-connection', 'needs-desktop']

/** What the procedures for projects need. In the background they have been tried on macOS only. */
export const PROJECT_CAPABILITY: SkillCapability = {
  architectures: ['arm64', 'x64'],
  connections: ['Jarn'],
  paths: [
    {
      platforms: ['darwin'],
      tools: ['git', 'node', 'background-worker'],
      permissions: [],
      execution: 'isolated-background',
    },
    {
      platforms: ['darwin', 'win32'],
      tools: ['desktop-control', 'git', 'node'],
      permissions: ['screenRecording', 'accessibility'],
      execution: 'foreground',
    },
  ],
}

function judge(path: CapabilityPath, capability: SkillCapability, runtime: SkillRuntime): SkillAvailability {
  const missingTool = path.tools.find((tool) => !runtime.tools.includes(tool))
  const missingConnection = capability.connections.find((name) => runtime.connections[name] !== 'connected')
  const missingPermission = path.permissions.find((name) => !runtime.permissions.includes(name))
  if (!path.platforms.includes(runtime.platform) || !capability.architectures.includes(runtime.arch))
    return { status: 'unsupported-here', nextStep: 'This procedure does not support this device yet.' }
  if (missingTool)
    return {
      status: 'unsupported-here',
      nextStep: `Set up ${missingTool} on this computer to run this procedure.`,
    }
  if (!runtime.online)
    return { status: 'needs-connection', nextStep: 'Reconnect to the internet to continue.' }
  if (missingConnection)
    return { status: 'needs-connection', nextStep: `Sign in to ${missingConnection} to continue.` }
  if (path.execution === 'foreground' && !runtime.desktopAvailable)
    return { status: 'needs-desktop', nextStep: 'Return to your desktop to continue this procedure.' }
  if (missingPermission)
    return { status: 'needs-desktop', nextStep: `Allow ${missingPermission} in System Settings to continue.` }
  return { status: 'available-now', nextStep: '' }
}

/** Whether a procedure can run here now, and otherwise what the user must do first. */
export function capabilityAvailability(
  capability: SkillCapability,
  runtime: SkillRuntime,
  execution?: Execution,
): SkillAvailability {
  const judged = capability.paths
    .filter((path) => !execution || path.execution === execution)
    .map((path) => judge(path, capability, runtime))
  const best = BEST_FIRST.map((status) => judged.find((each) => each.status === status)).find(Boolean)
  return best ?? judged[0] ?? { status: 'unsupported-here', nextStep: 'This procedure needs your desktop.' }
}
