export type Theme = 'dark' | 'light'

export function isTheme(value: unknown): value is Theme {
  return value === 'dark' || value === 'light'
}

export interface PrivacyGateSettings {
  /** Whether Jarn may capture the screen. */
  screenCapture: boolean
  /** Whether Jarn may read the accessibility tree and send input. */
  axControl: boolean
}

declare module './ipc.ts' {
  interface SettingsOps {
    'jarn:theme:get': () => Theme | null
    'jarn:theme:set': (theme: Theme) => { ok: boolean }
    'jarn:privacy:set': (patch: Partial<PrivacyGateSettings>) => PrivacyGateSettings
    'jarn:modelTier:set': (tier: string) => void
  }
  interface SettingsEvents {
    'jarn:themeChanged': (theme: Theme) => void
  }
}
