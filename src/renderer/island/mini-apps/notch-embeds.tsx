// biome-ignore-all lint/suspicious/noArrayIndexKey: a mini app keeps its state by its kind and position
import { type ComponentType, useMemo } from 'react'
import { sanitizeNotchEmbeds } from '../../../shared/answers/embeds/sanitize.ts'
import type { NotchEmbed } from '../../../shared/answers/embeds/schemas.ts'
import { classNames } from '../../shared/class-names.ts'
import { Boundary } from '../visuals/boundary.tsx'
import kit from '../visuals/visuals.module.css'
import { CalculatorMiniApp } from './calculator.tsx'
import { CalendarMiniApp } from './calendar.tsx'
import { ChecklistMiniApp } from './checklist.tsx'
import { ContactMiniApp } from './contact.tsx'
import { EmailMiniApp } from './email.tsx'
import { FlightMiniApp } from './flight.tsx'
import { MapMiniApp } from './map.tsx'
import { MediaMiniApp } from './media.tsx'
import { MetricMiniApp } from './metric.tsx'
import styles from './mini-apps.module.css'
import { PackageMiniApp } from './package.tsx'
import type { MiniAppProps, NotchEmbedActions } from './parts/actions.tsx'
import { PollMiniApp } from './poll.tsx'
import { QuizMiniApp } from './quiz.tsx'
import { RecipeMiniApp } from './recipe.tsx'
import { TimerMiniApp } from './timer.tsx'
import { WeatherMiniApp } from './weather.tsx'
import { WorldClockMiniApp } from './world-clock.tsx'

type Kind = NotchEmbed['kind']

const MAX_EMBEDS = 15

/**
 * The mapped type ties each kind to a component that takes this kind's embed. A kind added to the
 * schema without an entry here, or an entry with the wrong component, does not compile.
 */
const MINI_APPS: { [Each in Kind]: ComponentType<MiniAppProps<Each>> } = {
  calendar: CalendarMiniApp,
  email: EmailMiniApp,
  map: MapMiniApp,
  weather: WeatherMiniApp,
  timer: TimerMiniApp,
  calculator: CalculatorMiniApp,
  checklist: ChecklistMiniApp,
  flight: FlightMiniApp,
  package: PackageMiniApp,
  contact: ContactMiniApp,
  worldclock: WorldClockMiniApp,
  media: MediaMiniApp,
  poll: PollMiniApp,
  quiz: QuizMiniApp,
  recipe: RecipeMiniApp,
  metric: MetricMiniApp,
}

function NotchEmbedItem({ embed, actions }: MiniAppProps<Kind>) {
  // Looking up by a union of kinds gives a union of components, which TypeScript cannot pair with
  // the embed. The cast is sound because the component is chosen by the embed's own `kind`.
  const MiniApp = MINI_APPS[embed.kind] as ComponentType<MiniAppProps<Kind>>
  return (
    <Boundary name="mini-app" input={embed}>
      <div className={classNames(kit.panel, styles.app)} data-embed-kind={embed.kind}>
        <MiniApp embed={embed} actions={actions} />
      </div>
    </Boundary>
  )
}

interface NotchEmbedsProps extends NotchEmbedActions {
  /**
   * Left `unknown` because the value is unchecked; what gets drawn is the sanitizer's result and
   * not this.
   */
  embeds: unknown
  className?: string
}

/**
 * All props but `embeds` and `className` are gathered into `actions`. That object is new at each
 * render, so an effect in a mini app should depend on the single callbacks and not on `actions`.
 */
export function NotchEmbeds({ embeds, className, ...actions }: NotchEmbedsProps) {
  // Sanitized again when `embeds` is another object; a change made inside the same array would go
  // unnoticed.
  const clean = useMemo(() => sanitizeNotchEmbeds(embeds, MAX_EMBEDS), [embeds])
  if (clean.length === 0) return null
  // A timer at the first position has the key `timer 0` and keeps its state when a new copy of the
  // embeds arrives. If another embed is put before it, the key becomes `timer 1` and the state is
  // lost.
  return (
    <section className={classNames(kit.stack, className)} aria-label="Interactive widgets">
      {clean.map((embed, index) => (
        <NotchEmbedItem key={`${embed.kind} ${index}`} embed={embed} actions={actions} />
      ))}
    </section>
  )
}
