/** The keys that Jarn listens to. */
export interface ShortcutInfo {
  /** The push-to-talk key that the user chose. */
  trigger: string
  /** The one that is known to work. */
  armedTrigger: string | null
  /** The label of the armed key, or else of the chosen one. */
  accelerator: string
  isDefault: boolean
  /** Whether anything listens for it. */
  active: boolean
  /** Whether this keyboard has ever sent the fn key. */
  fnObserved: boolean
  characterHotkey: { accelerator: string; registered: boolean }
}

export interface MicFailureResult {
  ok: true
  /** Whether the user was shown a card about it. */
  surfaced: boolean
}

export interface ClipboardWriteResult {
  ok: boolean
  /** Whether reading the clipboard back returned the same text. */
  verified: boolean
  error?: string
}

export interface VerdictRequest {
  battery: string
  input: unknown
  askId?: string
  stepId?: string
  mode?: 'shadow'
}

export interface UserIdleReading {
  /** -1 when unknown. */
  idleMs: number
  source: 'tap' | 'os' | 'none'
}

export interface ProjectProvenance {
  source: 'user' | 'observation' | 'import' | 'static'
  /** In ms. */
  at: number
  /** Who or what made the claim. */
  feeder?: string
  device?: string
}

export interface RepositoryClaim {
  /** "GitHub" or "GitLab" */
  service?: string
  url?: string
}

/** Where a project is deployed. */
export interface HostClaim {
  /** "vercel", "netlify", "cloudflare", "render" or "fly" */
  provider?: string
  team?: string
  projectId?: string
  liveUrl?: string
}

export interface DatabaseClaim {
  /** "supabase" */
  provider?: string
  /** The service's own id of the database. */
  ref?: string
  url?: string
}

/** One claim about one of the user's projects. */
export interface ProjectContribution {
  names?: string[]
  brand?: string
  domains?: string[]
  repo?: RepositoryClaim
  host?: HostClaim
  db?: DatabaseClaim
  analytics?: { provider: string; dashboardUrl?: string }[]
  originTool?: string
  folder?: string
  confirmedByUser?: true
  provenance: ProjectProvenance
}

declare module './ipc.ts' {
  interface PttOps {
    'jarn:shortcut:get': () => ShortcutInfo
  }
  interface PermissionsOps {
    /** Takes the name of the error with which the microphone did not open. */
    'jarn:mic:failed': (code: string) => MicFailureResult
  }
  interface SettingsOps {
    'jarn:character:menu': () => void
  }
  interface PlainChannels {
    /** Empty for any page but the character's. */
    'jarn:readClipboard': () => string
    'jarn:writeClipboardText': (text: string) => ClipboardWriteResult
    'jarn:verdict': (request: VerdictRequest) => unknown
  }
  interface LoopOps {
    /** -1 when unknown. */
    'jarn:systemIdleSeconds': () => number
    'jarn:userInputIdle': () => UserIdleReading
  }
  interface WorkspacesOps {
    'jarn:project:contribute': (contribution: ProjectContribution) => { ok: boolean }
  }
  interface SettingsEvents {
    'jarn:hideCharacter': () => void
  }
}
