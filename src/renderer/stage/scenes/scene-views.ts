import type { ComponentType } from 'react'
import type { SceneId } from '../../../shared/setup/scenes.ts'
import { AppDemo } from '../demos/app/app-demo.tsx'
import { BillDemo } from '../demos/bill/bill-demo.tsx'
import { ChatGPTDemo } from '../demos/chat/chat-demo.tsx'
import { FlightsDemo } from '../demos/flights/flights-demo.tsx'
import { SheetDemo } from '../demos/sheet/sheet-demo.tsx'
import { SlidesDemo } from '../demos/slides/slides-demo.tsx'
import { StudyPlanDemo } from '../demos/study-plan/study-plan-demo.tsx'
import { TableDemo } from '../demos/table/table-demo.tsx'
import { CharacterPick } from './character/character-pick.tsx'
import { ColdOpen } from './cold-open/cold-open.tsx'
import { KeysScene } from './keys/keys.tsx'
import { Meet } from './meet/meet.tsx'
import { Payoff } from './payoff/payoff.tsx'
import { SetupCard } from './setup-card/setup-card.tsx'
import { NotchTour } from './tour/tour.tsx'
import { UseCase } from './use-case/use-case.tsx'

/** What the stage shows for each scene. */
export const SCENE_VIEWS: Readonly<Record<SceneId, ComponentType>> = {
  'cold-open': ColdOpen,
  meet: Meet,
  setup: SetupCard,
  keys: KeysScene,
  character: CharacterPick,
  'use-case': UseCase,
  'demo-study-plan': StudyPlanDemo,
  'demo-slides': SlidesDemo,
  'demo-sheet': SheetDemo,
  'demo-gpt': ChatGPTDemo,
  'demo-app': AppDemo,
  'demo-table': TableDemo,
  'demo-flights': FlightsDemo,
  'demo-bill': BillDemo,
  tour: NotchTour,
  payoff: Payoff,
}
