import type { Application } from '../../platform/application.ts'

const SWITCH = 'disable-features'

/**
 * Browser features that harm Jarn: occlusion detection, which stops transparent windows from painting on
 * Windows, and media key handling, which takes the keys from the user's player while Jarn speaks.
 */
const DISABLED_ENGINE_FEATURES: readonly string[] = [
  'CalculateNativeWinOcclusion',
  'HardwareMediaKeyHandling',
]

/** Adds to the disabled features. Call it before the application is ready. */
export function mergeDisableFeatures(
  application: Pick<Application, 'engineSwitch' | 'setEngineSwitch'>,
  features = DISABLED_ENGINE_FEATURES,
): string {
  let current = ''
  try {
    current = application.engineSwitch(SWITCH)
  } catch {
    // Treated as empty.
  }
  const names = [...current.split(','), ...features].map((name) => name.trim()).filter(Boolean)
  const merged = [...new Set(names)].join(',')
  application.setEngineSwitch(SWITCH, merged)
  return merged
}
