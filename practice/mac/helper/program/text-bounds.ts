import { text as readAll } from 'node:stream/consumers'
import { writeLine } from '../../../../src/helper/program/json-lines.ts'
import type { Rectangle } from '../../../../src/platform/screen.ts'
import { matchOcrText } from '../../../../src/shared/overlay/text-targets/match-ocr.ts'
import {
  isInRegion,
  resultOf,
  type TextQuery,
  type TextTargetMatch,
} from '../../../../src/shared/overlay/text-targets/result.ts'
import { startSession } from './session.ts'

type Request = TextQuery & { ax: boolean; imagePath?: string; imageBounds?: Rectangle }
type Place = Pick<TextTargetMatch, 'bbox' | 'provenance'>

async function placesInPicture({ imagePath, imageBounds, ...query }: Request): Promise<Place[]> {
  if (!imagePath || !imageBounds) return []
  const [{ default: sharp }, { recognise }] = await Promise.all([import('sharp'), import('./recognise.ts')])
  const options = {
    crop: query.region,
    level: 'accurate',
    byWord: true,
    signal: AbortSignal.timeout(20_000),
  } as const
  const { rows } = await recognise(sharp(imagePath), imageBounds, options)
  const lines = [...Map.groupBy(rows, ({ id }) => id).values()].map((line) => {
    const words = line.map(({ label, x, y, w, h }) => ({ text: label, x, y, w, h }))
    return { ...words[0]!, words }
  })
  return matchOcrText(lines, query).matches
}

/** Prints where an app shows the text that the input names: in its elements, or else in a screenshot. */
export async function run(args: string[]): Promise<void> {
  const [input, session] = await Promise.all([readAll(process.stdin), startSession('textbounds', args)])
  const request: Request = JSON.parse(input)
  const { pid, text, region, ax } = request
  const reply = ax ? await session.run(['bounds_text'], input) : []
  if (!Array.isArray(reply)) return writeLine({ status: 'unavailable', matches: [] })
  const inElements = (reply as Place[]).filter(({ bbox }) => isInRegion(bbox, region))
  const places = inElements.length > 0 ? inElements : await placesInPicture(request)
  writeLine(resultOf(places.map(({ bbox, provenance }) => ({ bbox, provenance, pid, matchedText: text }))))
}
