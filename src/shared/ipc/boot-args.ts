import { asObject, parseJson } from '../util/json.ts'
import { isTheme, type Theme } from './settings.ts'

const SETUP_STAGES = ['intro', 'setup', 'demos'] as const

/** Where the live setup stands. */
export interface LiveSetupState {
  active: boolean
  stage: number
  stageName: (typeof SETUP_STAGES)[number]
}

export const DEFAULT_SETUP: LiveSetupState = { active: false, stage: 0, stageName: 'intro' }

/** What a page knows before its first paint, without asking the main process. */
export interface BootArgs {
  theme: Theme
  sentryEnabled: boolean
  /** Null while it is not known yet. */
  signedIn: boolean | null
  setup: LiveSetupState
  /** The address of the streaming speech-to-text service. */
  sttStreamUrl?: string
  /** The realtime voice service's endpoint that takes a WebRTC offer. */
  voiceCallsUrl?: string
}

export const BOOT_ARG_PREFIX = {
  theme: '--jarn-boot-theme=',
  sentry: '--jarn-boot-sentry=',
  auth: '--jarn-boot-auth=',
  setup: '--jarn-boot-setup=',
  stt: '--jarn-boot-stt=',
  voice: '--jarn-boot-voice=',
} as const

export function cleanSetupState(state: Partial<Record<keyof LiveSetupState, unknown>>): LiveSetupState {
  const { active, stage, stageName } = state
  return {
    active: active === true,
    stage: typeof stage === 'number' ? stage : 0,
    stageName: SETUP_STAGES.find((name) => name === stageName) ?? 'intro',
  }
}

export function formatBootArgs(boot: BootArgs): string[] {
  const { theme, sentryEnabled, signedIn, setup, sttStreamUrl, voiceCallsUrl } = boot
  return [
    `${BOOT_ARG_PREFIX.theme}${theme}`,
    `${BOOT_ARG_PREFIX.sentry}${sentryEnabled ? '1' : '0'}`,
    `${BOOT_ARG_PREFIX.auth}${signedIn}`,
    `${BOOT_ARG_PREFIX.setup}${JSON.stringify(setup)}`,
    ...(sttStreamUrl ? [`${BOOT_ARG_PREFIX.stt}${sttStreamUrl}`] : []),
    ...(voiceCallsUrl ? [`${BOOT_ARG_PREFIX.voice}${voiceCallsUrl}`] : []),
  ]
}

function parseSetup(text: string): LiveSetupState | undefined {
  const state = asObject(parseJson(text))
  return typeof state?.active === 'boolean' ? cleanSetupState(state) : undefined
}

/** Parses the page's arguments. A malformed field is treated as missing. */
export function parseBootArgs(argv: readonly unknown[]): Partial<BootArgs> {
  const boot: Partial<BootArgs> = {}
  for (const arg of argv) {
    if (typeof arg !== 'string') continue
    const kind = (['theme', 'sentry', 'auth', 'setup', 'stt', 'voice'] as const).find((k) =>
      arg.startsWith(BOOT_ARG_PREFIX[k]),
    )
    if (!kind) continue
    const value = arg.slice(BOOT_ARG_PREFIX[kind].length)
    if (kind === 'theme') {
      if (isTheme(value)) boot.theme = value
    } else if (kind === 'sentry') {
      boot.sentryEnabled = value === '1' || value === 'true'
    } else if (kind === 'auth') {
      boot.signedIn = value === 'true' ? true : value === 'false' ? false : null
    } else if (kind === 'stt') {
      boot.sttStreamUrl = value
    } else if (kind === 'voice') {
      boot.voiceCallsUrl = value
    } else {
      const setup = parseSetup(value)
      if (setup) boot.setup = setup
    }
  }
  return boot
}
