import type { AnswerSection, AnswerVisual } from '../../answers/records.ts'

/** A table of a label and a value in each row. */
interface PlanSection extends AnswerSection {
  visual: AnswerVisual & { kind: 'spec'; rows: { label: string; value: string }[] }
}

/** The plan for the day as the island shows it. */
export interface PlanCard {
  /** The headline, then a line for each project. */
  text: string
  /** One for each project, then the saved goals and the day's events. */
  sections: PlanSection[]
  /** What the user can ask for next, at most four. */
  chips: string[]
}
