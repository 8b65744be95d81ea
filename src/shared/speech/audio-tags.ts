import { spokenLocations } from './forms/locations.ts'
import { latexToText } from './latex.ts'
import { toPlainText } from './plain-text.ts'
import { stripUrls } from './urls.ts'

/** Delivery hints that a model writes for the voice, such as "[warm]". */
const AUDIO_TAG_RE =
  /\[(?:warm(?:ly)?|laughs|chuckles|sighs|softly|excited|whispers|cheerful(?:ly)?|pause)\](?!\() ?/gi

const FOOTNOTE = String.raw`\[[1-9]\d?\](?:\(https?:[^\s()]*\))?`
const FOOTNOTES = `${FOOTNOTE}(?:,? ?${FOOTNOTE})*`
/** In "Press [1]." and "Go to page [2].", the number is what the sentence says. */
const NUMBERED = String.raw`\b(?:and|are|at|by|choose|click|column|enter|from|in|is|item|key|line|number|of|on|option|or|page|pick|press|row|see|select|step|tap|to|type|use)`
/** "It is Canberra.[1]" and "It is Canberra [1][2].", but not "items[0]" or the choices of "Save it? [1] Yes [2] No". */
const FOOTNOTES_RE = new RegExp(
  `(?:(?<=[.!?])|(?<=[.!]) (?=\\[)(?!.*\\w \\[\\d+\\] \\w))${FOOTNOTES}(?=\\s|$)|(?<!${NUMBERED}|[\\],:]) ${FOOTNOTES}(?=[.!?,;]|$)`,
  'gim',
)

export const stripAudioTags = (text: string): string => text.replace(AUDIO_TAG_RE, '').trim()

/** Returns written text without markdown, LaTeX and citations. An address is said by its host, a path by its end. */
export const toSpokenText = (text: string): string =>
  toPlainText(stripUrls(spokenLocations(latexToText(stripAudioTags(text).replace(FOOTNOTES_RE, '')))))
