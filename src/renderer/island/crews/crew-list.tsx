/*
 * Puts crew rows above the cards and gives both the same control function, while opening a task is
 * left to the caller.
 */
import type { CrewRowsModel } from './crew-model.ts'
import { CrewRowView } from './crew-row.tsx'
import { CrewDoneCard } from './done-card.tsx'
import type { CrewControl } from './row-control.ts'

/**
 * Defined once, outside the component, so its identity stays the same across renders.
 */
const control: CrewControl = (crewId, action, input) => window.jarnIsland.crewControl(crewId, action, input)

interface CrewListProps extends Pick<CrewRowsModel, 'rows' | 'cards'> {
  onOpen(taskId: string): void
}

/** The crews at work, and what the ended ones left. */
export const CrewList = ({ rows, cards, onOpen }: CrewListProps) => (
  <>
    {rows.map((row) => (
      <CrewRowView key={row.id} row={row} control={control} onOpen={onOpen} />
    ))}
    {cards.map((card) => (
      <CrewDoneCard key={card.id} card={card} control={control} />
    ))}
  </>
)
