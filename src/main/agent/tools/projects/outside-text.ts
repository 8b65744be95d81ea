import { wrapUntrusted } from '../../../../shared/safety/untrusted.ts'
import { cutWithNote } from '../../../../shared/util/cut-text.ts'
import { OUT_MAX } from '../search/free-tool.ts'

/** Less than the tool may return, so that the text keeps its closing tag. */
const TEXT_MAX = OUT_MAX - 300

/** Marks text that others may have written, such as a commit's message or a build's output. */
export const outsideText = (source: string, text: string): string =>
  wrapUntrusted(source, cutWithNote(text, TEXT_MAX))
