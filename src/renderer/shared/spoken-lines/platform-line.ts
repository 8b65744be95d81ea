import type { PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import { ownLine } from '../platform-wording.ts'
import { pointKeys, talkKeys } from './key-names.ts'

/**
 * Puts the user's own keys into a line: "{talk}" stands for those that start a hold, "{point}" for those to hold
 * while circling something.
 */
export function platformLine(line: string, trigger: PttTrigger): { spoken: string; caption: string } {
  const talk = talkKeys(trigger)
  const point = pointKeys(trigger)
  const text = ownLine(line)
  const fill = (form: 'spoken' | 'written') =>
    text.replaceAll('{talk}', talk[form]).replaceAll('{point}', point[form])
  return { spoken: fill('spoken'), caption: fill('written') }
}
