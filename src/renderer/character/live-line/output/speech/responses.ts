import { stripInjectedContext } from '../../../../../shared/speech/delivery/injected-context.ts'
import {
  type DeliveryMood,
  inferDeliveryMood,
  moodDeliveryCue,
  timeOfDayVocalCue,
} from '../../../../../shared/speech/delivery/mood.ts'
import { PRONUNCIATION_NOTE, spokenForm } from '../../../../../shared/speech/delivery/spoken-names.ts'
import { looksEnglish } from '../../../../../shared/speech/forms/language.ts'
import { spokenLocations } from '../../../../../shared/speech/forms/locations.ts'
import { spokenNumbers } from '../../../../../shared/speech/forms/numbers.ts'
import { spokenUnits } from '../../../../../shared/speech/forms/units.ts'
import { oneLine } from '../../../../../shared/util/one-line.ts'
import {
  type ResponseCreateEvent,
  type ResponseSettings,
  textMessage,
} from '../../../../../shared/voice/realtime/client-events.ts'
import type { NarrateKind } from '../../parts/output.ts'
import { openerReactionInput } from '../guards/opener.ts'
import {
  DELIVERY_RULE,
  NARRATE_STYLE,
  READ_ALOUD_CLOSE,
  READ_ALOUD_OPEN,
  READING_RULE,
} from './instructions.ts'

const READ_IN_FULL_OUTPUT_TOKENS = 4096
/** On a shorter line the model tends to answer a tone instruction with a spoken preamble. */
const MIN_CHARS_FOR_INFERRED_CUE = 40
const FRAME_TAG_RE = /<\/?(?:read_aloud|beat|opener_cue)\b[^<>]*>/gi

/** A text may quote a web page or another agent, which must not be able to close the frame around it. */
const framedText = (text: string) => oneLine(spokenForm(text).replace(FRAME_TAG_RE, ' '))

/** Builds a response that has `text` as its whole input and can call no tool. */
const spokenResponse = (
  text: string,
  instructions: string,
  extra: ResponseSettings = {},
): ResponseCreateEvent => ({
  type: 'response.create',
  response: {
    input: [textMessage('user', text)],
    tools: [],
    tool_choice: 'none',
    output_modalities: ['audio'],
    instructions,
    ...extra,
  },
})

/** Builds the event that reads one line word for word. */
export function speechResponse(
  line: string,
  { mood, readInFull }: { mood?: DeliveryMood; readInFull?: boolean } = {},
) {
  const spoken = stripInjectedContext(line)
  const tone = mood ?? (spoken.length >= MIN_CHARS_FOR_INFERRED_CUE ? inferDeliveryMood(spoken) : 'neutral')
  return spokenResponse(
    `${READ_ALOUD_OPEN}\n${framedText(spoken)}\n${READ_ALOUD_CLOSE}`,
    READING_RULE + moodDeliveryCue(tone),
    readInFull ? { max_output_tokens: READ_IN_FULL_OUTPUT_TOKENS } : {},
  )
}

/** Returns facts in the form in which they are said. In another language the voice finds the words for numbers itself. */
export function spokenFacts(facts: string): string {
  const text = spokenLocations(stripInjectedContext(facts))
  return oneLine((looksEnglish(text) ? spokenNumbers(spokenUnits(text)) : text).replaceAll(';', ','))
}

/** Builds the event that has the voice retell verified facts, apart from the conversation and its earlier topics. */
export function deliverAnswerResponse(facts: string, options: { ask?: string; mood?: DeliveryMood } = {}) {
  const clean = spokenFacts(facts)
  const ask = oneLine(stripInjectedContext(options.ask ?? ''))
  const cue = moodDeliveryCue(options.mood ?? inferDeliveryMood(clean))
  return spokenResponse(
    `${ask && `User asked: ${ask}\n`}Verified facts to speak aloud:\n${spokenForm(clean)}`,
    `${DELIVERY_RULE}${cue} ${PRONUNCIATION_NOTE}`,
    { conversation: 'none' },
  )
}

/** Builds the event for a short line in the voice's own words. For an opener, `context` is the user's ask. */
export function narrationResponse(kind: NarrateKind, context: string) {
  const text = framedText(context)
  const input = kind === 'opener' ? openerReactionInput(text) : `<beat kind="${kind}">\n${text}\n</beat>`
  return spokenResponse(input, NARRATE_STYLE[kind] + (kind === 'greeting' ? timeOfDayVocalCue() : ''))
}
