import { escapeRegExp, phrase } from '../../../shared/util/phrase-pattern.ts'

const TASK_MAX = 120
const LEAD_INS = [
  phrase`^(?:(?:hey|hi|ok(?:ay)?|so|um+|uh+|jarn|please) )+`,
  phrase`^(?:(?:can|could|would|will) you )?(?:please )?(?:show|teach|tell) me (?:step by step )?(?:how (?:(?:i need to|i can|i should|to|do i) )?)?`,
  phrase`^(?:walk|guide|take) me through `,
  phrase`^how (?:to|(?:do|can|should) i) `,
]

/** Returns the task that a question about an application is about: "export a pdf". */
export function learnTaskOf(ask: string, app = ''): string {
  let text = ` ${ask.toLowerCase().replace(/[^\p{L}\p{M}\p{N}\s.+-]/gu, ' ')} `.replace(/\s+/g, ' ')
  if (app.trim()) {
    const name = escapeRegExp(app.trim().toLowerCase())
    const kind = '(?:(?:desktop )?app(?:lication)?)'
    text = text
      .replace(new RegExp(` (?:in|inside|with|using|on) (?:(?:the|my) )?${name}(?: ${kind})?(?= )`, 'g'), ' ')
      .replace(new RegExp(` (?:(?:the|my) )?${name} app(?:lication)?(?= )`, 'g'), ' ')
  }
  text = text.replace(/\s+/g, ' ').trimStart()
  for (const lead of LEAD_INS) text = text.replace(lead, '')
  return text.replace(/\s+/g, ' ').trim().slice(0, TASK_MAX)
}
