import type { Application } from '../../platform/application.ts'

const SWITCH = 'disable-features'

/**
 * What the web engine does for browsers and must not do here: stop painting a window that it takes for covered,
 * as Windows has it with transparent ones, and take the media keys from the user's player while Jarn speaks.
 */
const DISABLED_ENGINE_FEATURES: readonly string[] = [
  'CalculateNativeWinOcclusion',
  'HardwareMediaKeyHandling',
]

/** Switches features off beside those that are off already; to be called before the application is ready. */
export function mergeDisableFeatures(
  application: Pick<Application, 'engineSwitch' | 'setEngineSwitch'>,
  features = DISABLED_ENGINE_FEATURES,
): string {
  let current = ''
  try {
    current = application.engineSwitch(SWITCH)
  } catch {
    // As good as empty.
  }
  const names = [...current.split(','), ...features].map((name) => name.trim()).filter(Boolean)
  const merged = [...new Set(names)].join(',')
  application.setEngineSwitch(SWITCH, merged)
  return merged
}
