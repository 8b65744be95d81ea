import type { ComponentType } from 'react'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { ChatDemo } from '../demos/chat/chat-demo.tsx'
import { SheetDemo } from '../demos/sheet/sheet-demo.tsx'
import { TableDemo } from '../demos/table/table-demo.tsx'
import { CharacterPick } from './character/character-pick.tsx'
import { ColdOpen } from './cold-open/cold-open.tsx'
import { Keys } from './keys/keys.tsx'
import { Meet } from './meet/meet.tsx'
import { Payoff } from './payoff/payoff.tsx'
import { SetupCard } from './setup-card/setup-card.tsx'
import { NotchTour } from './tour/tour.tsx'
import { UseCase } from './use-case/use-case.tsx'

/** What the stage shows for each scene. It passes over a scene that has no view. */
export const SCENE_VIEWS: Partial<Record<SceneId, ComponentType>> = {
  'cold-open': ColdOpen,
  meet: Meet,
  setup: SetupCard,
  keys: Keys,
  character: CharacterPick,
  'use-case': UseCase,
  'demo-sheet': SheetDemo,
  'demo-gpt': ChatDemo,
  'demo-table': TableDemo,
  tour: NotchTour,
  payoff: Payoff,
}
