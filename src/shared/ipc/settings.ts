import type { UseCaseId } from '../backend/use-cases.ts'

export type Theme = 'dark' | 'light'

export function isTheme(value: unknown): value is Theme {
  return value === 'dark' || value === 'light'
}

export type VoiceStyle = 'chill' | 'energetic'

export const isVoiceStyle = (value: unknown): value is VoiceStyle =>
  value === 'chill' || value === 'energetic'

export interface PrivacyGateSettings {
  /** Whether Jarn may capture the screen. */
  screenCapture: boolean
  /** Whether Jarn may read the accessibility tree and send input. */
  axControl: boolean
}

export interface LoginItemState {
  openAtLogin: boolean
  /** False where the system has no login items. */
  available: boolean
}

declare module './ipc.ts' {
  interface SettingsOps {
    'jarn:theme:get': () => Theme | null
    'jarn:theme:set': (theme: Theme) => { ok: boolean }
    'jarn:privacy:set': (patch: Partial<PrivacyGateSettings>) => PrivacyGateSettings
    'jarn:loginItem:get': () => LoginItemState
    'jarn:loginItem:set': (on: boolean) => LoginItemState
    'jarn:voice:get': () => VoiceStyle | null
    /** With `preview` Jarn says a sentence in the new voice. */
    'jarn:voice:set': (style: VoiceStyle, options?: { preview: boolean }) => { ok: boolean }
    'jarn:useCase:get': () => UseCaseId | null
    'jarn:useCase:set': (useCase: UseCaseId) => { ok: boolean }
    'jarn:modelTier:set': (tier: string) => void
    /** Whether the notch shows that this is a development build. Only such a build answers these two. */
    'jarn:devBadge:get': () => boolean
    'jarn:devBadge:set': (show: boolean) => { show: boolean }
  }
  interface SettingsEvents {
    'jarn:useCaseChanged': (useCase: UseCaseId) => void
    'jarn:themeChanged': (theme: Theme) => void
    'jarn:devBadgeChanged': (show: boolean) => void
  }
}
