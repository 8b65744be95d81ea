import type { DocSection } from '../../../../shared/page-text/sections.ts'

/** Headings that say nothing without the one above them. */
const GENERIC =
  /^(?:overview|description|introduction|about|summary|synopsis|usage|use|options|settings|parameters|properties|steps|procedure|instructions|examples?|syntax|notes?|tips?|details|remarks|limitations|requirements|prerequisites|before you (?:begin|start)|how it works|activat\w+ the \w+)$/i
const OPENING = /^(?:overview|description|introduction|about|summary|synopsis)$/i

interface TopicTitle {
  title: string
  /** The heading that names what the section is about. */
  subject: string
}

/** Returns a title that can be understood without the rest of the page, such as "Crop: Options". */
export function topicTitle(sections: readonly DocSection[], index: number): TopicTitle {
  const { heading, level } = sections[index]!
  const plain = { title: heading, subject: heading }
  if (!GENERIC.test(heading)) return plain
  let above = index - 1
  while (above >= 0 && sections[above]!.level >= level) above--
  const parent = sections[above]
  if (!parent?.heading) return plain
  const isOnlyText = OPENING.test(heading) && !parent.body.trim()
  return { title: isOnlyText ? parent.heading : `${parent.heading}: ${heading}`, subject: parent.heading }
}
