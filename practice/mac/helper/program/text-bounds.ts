/*
 * Handles a single request, read as JSON from standard input, and prints a single line with the
 * places where the text was found. The flag `ax` chooses the way: the practice Mac searches the
 * elements, or the text is looked for in a picture.
 */
import { text as readAll } from 'node:stream/consumers'
import { findTextInPicture, type TextRequest } from '../../../../src/helper/macos/elements/text-bounds.ts'
import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import {
  isInRegion,
  resultOf,
  type TextTargetMatch,
} from '../../../../src/shared/overlay/text-targets/result.ts'
import { readPicture } from '../read-picture.ts'
import { startSession } from './session.ts'

type Place = Pick<TextTargetMatch, 'bbox' | 'provenance'>

/** Prints where an app shows the text that the input names: in its elements or in a screenshot. */
export async function run(args: string[]): Promise<void> {
  // The input is read to its end while the session connects, so neither waits for the other.
  const [input, session] = await Promise.all([readAll(process.stdin), startSession('textbounds', args)])
  const request: TextRequest = JSON.parse(input)
  const { pid, text, region, ax } = request
  if (!ax) return writeLine(await findTextInPicture(readPicture, request))
  const reply = await session.run(['bounds_text'], input)
  // Anything but a list means that the elements could not be searched, which differs from an empty
  // list, where nothing was found.
  if (!Array.isArray(reply)) return writeLine({ status: 'unavailable', matches: [] })
  const places = (reply as Place[]).filter(({ bbox }) => isInRegion(bbox, region))
  writeLine(resultOf(places.map(({ bbox, provenance }) => ({ bbox, provenance, pid, matchedText: text }))))
}
