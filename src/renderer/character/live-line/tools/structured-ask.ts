import type { GuideController } from '../../controller/guide-controller.ts'
import type { StartOptions } from '../../controller/loop/loop-ask.ts'

const READING_MAX = 8000

/** An ask as the live voice model understood it. */
interface StructuredAsk {
  ask: string
  /** The user's own words. */
  said?: string
  app?: string
  url?: string
  task?: string
}

function readingOf({ ask, app, url, task }: StructuredAsk): string | undefined {
  const details = Object.entries({ app, url, task }).map(
    ([name, value]) => value?.trim() && `${name}: ${value.trim()}`,
  )
  return [ask.trim(), ...details].filter(Boolean).join('; ').slice(0, READING_MAX) || undefined
}

/** Starts the ask, and resolves with a word for the voice model as soon as it is clear who takes it. */
export function startStructured(
  controller: GuideController,
  intent: StructuredAsk,
  options: StartOptions,
): Promise<string> {
  if (controller.task.active && controller.speaker.isOwnEcho(intent.ask)) return Promise.resolve('noop')
  return new Promise((decided) => {
    void controller
      .start(intent.said?.trim() || intent.ask, { ...options, loopReading: readingOf(intent), decided })
      .then(() => decided('declined'))
  })
}
