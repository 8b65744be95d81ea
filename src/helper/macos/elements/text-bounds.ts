import { type Frame, grown, liesInside } from '../../../shared/desktop/frame.ts'
import { type Command, requestOf } from '../../program/commands/command.ts'
import type { FindDeps } from './find-element.ts'
import type { ReadElement } from './read-element.ts'
import { readWindow } from './read-window.ts'

const READ_MS = 1500
const MAX_MATCHES = 8

interface TextRequest {
  pid: number
  text: string
  region?: Frame
  /** False asks for a search in a picture. */
  ax: boolean
}

interface Place {
  bbox: Frame
  provenance: 'ax-range' | 'ax-static'
}

/** Returns the command that finds where an app's front window shows a text. */
export function createTextBoundsCommand({ objects, attributes, readElement }: FindDeps): Command {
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

  return ({ input }) =>
    objects.release(() => {
      const { pid, text, region, ax } = requestOf<TextRequest>(input)
      const window = objects.elementOf(attributes.read(attributes.app(pid), 'AXFocusedWindow'))
      const wanted = text.trim().toLowerCase()
      if (!ax || !window || !wanted) return { status: 'unavailable', matches: [] }
      const { elements } = readWindow(window, readElement, { deadline: performance.now() + READ_MS })
      const places = elements
        .flatMap(({ element }) => placesIn(element, wanted))
        .filter(({ bbox }) => !region || liesInside(bbox, grown(region, 1)))
      // A button and the text in it are one place.
      const innermost = places.filter(
        ({ bbox }, at) => !places.some((other, place) => place > at && liesInside(other.bbox, bbox)),
      )
      const matches = innermost.slice(0, MAX_MATCHES).map((place) => ({ ...place, pid, matchedText: text }))
      const status = matches.length > 1 ? 'ambiguous' : matches.length === 1 ? 'matched' : 'not_found'
      return { status, matches }
    })
}
