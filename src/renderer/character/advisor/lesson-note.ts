import type { AdvisorNotes } from '../outcomes/lesson.ts'
import { parseCtoNote } from './note.ts'
import { shouldSurfaceCtoGuidance } from './relevance.ts'

/** Returns the advisor note to show under a lesson, when the lesson has one and the ask calls for advice. */
export const lessonNote: AdvisorNotes['noteFor'] = ({ ask, view, declinedLast }) => {
  const { silent, brief, readInFull } = view
  const isWanted =
    !silent && shouldSurfaceCtoGuidance({ ask, route: 'teach', brief, readInFull, declinedLast })
  return isWanted ? parseCtoNote(view.ctoNote, { ask }) : null
}
