import { asObject } from '../../../shared/util/json.ts'
import type { AdvisorNotes } from '../outcomes/lesson.ts'
import { deriveFallbackCtoNote } from './fallback-note.ts'
import { parseCtoNote } from './note.ts'
import { shouldSurfaceCtoGuidance } from './relevance.ts'

/**
 * Returns the advisor note to show under a lesson, when the lesson has one and the ask calls for advice. One that can't be
 * shown as it was written gives way to a prepared one.
 */
export const lessonNote: AdvisorNotes['noteFor'] = ({ ask, answer, view, declinedLast }) => {
  const { silent, brief, readInFull, ctoNote } = view
  const isWanted =
    !silent && shouldSurfaceCtoGuidance({ ask, route: 'teach', brief, readInFull, declinedLast })
  if (!isWanted || !asObject(ctoNote)) return null
  return parseCtoNote(ctoNote, { ask }) ?? deriveFallbackCtoNote({ ask, answer })
}
