import { stripCitations } from './citations.ts'
import { spokenLocations } from './forms/locations.ts'
import { latexToText } from './latex.ts'
import { toPlainText } from './plain-text.ts'
import { stripUrls } from './urls.ts'

/** Delivery hints that a model writes for the voice, such as "[warm]". */
const AUDIO_TAG_RE =
  /\[(?:warm(?:ly)?|laughs|chuckles|sighs|softly|excited|whispers|cheerful(?:ly)?|pause)\](?!\() ?/gi

export const stripAudioTags = (text: string): string => text.replace(AUDIO_TAG_RE, '').trim()

/** Returns written text without markdown, LaTeX and citations. An address is said by its host, a path by its end. */
export const toSpokenText = (text: string): string =>
  toPlainText(stripUrls(spokenLocations(latexToText(stripCitations(stripAudioTags(text))))))
