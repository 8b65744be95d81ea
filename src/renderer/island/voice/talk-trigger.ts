import { asPttTrigger, type PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { RENDERER_PLATFORM } from '../../shared/platform-wording.ts'

/** Returns the keys that start a hold, as the lines of the tour name them. */
export async function talkTrigger(jarn: Pick<Window['jarn'], 'getShortcut'>): Promise<PttTrigger> {
  const shortcut = await jarn.getShortcut()
  const usual = RENDERER_PLATFORM === 'win32' ? 'rctrl' : 'fn-control'
  return asPttTrigger(shortcut?.armedTrigger ?? shortcut?.trigger) ?? usual
}
