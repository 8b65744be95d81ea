import { readFile } from 'node:fs/promises'
import { type Frame, frameOf, liesInside } from '../../../shared/desktop/frame.ts'
import { jpegSize } from '../../../shared/desktop/jpeg-size.ts'
import { matchOcrText } from '../../../shared/overlay/text-targets/match-ocr.ts'
import { frameInPicture, frameOnScreen } from '../../../shared/overlay/text-targets/picture-places.ts'
import {
  isInRegion,
  resultOf,
  type TextQuery,
  type TextTargetResult,
  UNAVAILABLE,
} from '../../../shared/overlay/text-targets/result.ts'
import type { ReadPicture } from '../../media/picture-text.ts'
import { type Command, requestOf } from '../../program/commands/command.ts'
import type { FindDeps } from './find-element.ts'
import type { ReadElement } from './read-element.ts'
import { readWindow } from './read-window.ts'

const READ_MS = 1500

export interface TextRequest extends TextQuery {
  /** False asks for a search in the picture. */
  ax: boolean
  /** A JPEG file with a picture of the display that has these bounds. */
  imagePath?: string
  imageBounds?: Parameters<typeof frameOf>[0]
}

interface Place {
  bbox: Frame
  provenance: 'ax-range' | 'ax-static'
}

interface TextBoundsDeps extends FindDeps {
  readPicture: ReadPicture
}

export async function findTextInPicture(
  readPicture: ReadPicture,
  { imagePath, imageBounds, ...query }: TextRequest,
): Promise<TextTargetResult> {
  if (!imagePath || !imageBounds) return UNAVAILABLE
  const display = frameOf(imageBounds)
  const picture = await readFile(imagePath)
  const size = jpegSize(picture)
  const part = size && query.region && frameInPicture(query.region, display, size)
  if (!size || part === null) return UNAVAILABLE
  const { lines } = await readPicture(picture, part)
  const onScreen = <Word extends Frame>(word: Word) => ({ ...word, ...frameOnScreen(word, display, size) })
  const { matches } = matchOcrText(
    lines.map((line) => ({ ...onScreen(line), words: line.words.map(onScreen) })),
    query,
  )
  return resultOf(matches.map((match) => ({ ...match, matchedText: query.text })))
}

/** Returns the command that finds where an app's front window, or a picture of the screen, shows a text. */
export function createTextBoundsCommand(deps: TextBoundsDeps): Command<TextTargetResult> {
  const { objects, attributes, readElement, readPicture } = deps

  function placesIn({ ref, value, label, frame }: ReadElement, wanted: string): Place[] {
    const shown = (value || label).toLowerCase()
    const places: Place[] = []
    for (let at = shown.indexOf(wanted); at >= 0; at = shown.indexOf(wanted, at + wanted.length)) {
      const bbox = attributes.boundsOf(ref, { location: at, length: wanted.length })
      if (bbox && bbox.w > 0 && bbox.h > 0) places.push({ bbox, provenance: 'ax-range' })
    }
    const isWhole = shown.trim() === wanted && frame
    return places.length === 0 && isWhole ? [{ bbox: frame, provenance: 'ax-static' }] : places
  }

  function findInWindow({ pid, text, region }: TextQuery): TextTargetResult {
    const window = objects.elementOf(attributes.read(attributes.app(pid), 'AXFocusedWindow'))
    const wanted = text.trim().toLowerCase()
    if (!window || !wanted) return UNAVAILABLE
    const { elements } = readWindow(window, readElement, { deadline: performance.now() + READ_MS })
    const places = elements
      .flatMap(({ element }) => placesIn(element, wanted))
      .filter(({ bbox }) => isInRegion(bbox, region))
    // A button and the text in it are one place.
    const innermost = places.filter(
      ({ bbox }, at) => !places.some((other, place) => place > at && liesInside(other.bbox, bbox)),
    )
    return resultOf(innermost.map((place) => ({ ...place, pid, matchedText: text })))
  }

  return ({ input }) => {
    const request = requestOf<TextRequest>(input)
    return request.ax ? objects.release(() => findInWindow(request)) : findTextInPicture(readPicture, request)
  }
}
