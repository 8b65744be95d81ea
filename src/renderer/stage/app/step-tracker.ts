/*
 * Turns changes of scene into analytics events and returns them to the caller, which has to send
 * them. The tracker remembers the previous scene and the scenes already viewed or completed, so
 * within one tracker a scene yields at most one event of each kind.
 */
import { SCENES, type SceneId } from '../../../shared/setup/scenes.ts'

interface StepEvent {
  event: 'onboarding_step_completed' | 'onboarding_step_viewed'
  props: {
    step: SceneId
    step_name: SceneId
    step_index: number
    os_step_index?: number
    flow: 'stage'
    skipped?: true
  }
}

/** Returns a function that gives the analytics events of each change of scene. */
export function createStageStepTracker(plays: () => readonly SceneId[]) {
  const viewed = new Set<SceneId>()
  const completed = new Set<SceneId>()
  let previous: SceneId | undefined

  function eventFor(event: StepEvent['event'], step: SceneId, skipped = false): StepEvent {
    // `plays` is called for each event, so a list that changes later is respected. A scene that is
    // not in it gives -1, and the index is left out.
    const osIndex = plays().indexOf(step)
    return {
      event,
      props: {
        step,
        step_name: step,
        step_index: SCENES.indexOf(step),
        ...(osIndex >= 0 && { os_step_index: osIndex }),
        flow: 'stage',
        ...(skipped && { skipped }),
      },
    }
  }

  return (next: SceneId, { skipped = false } = {}): StepEvent[] => {
    if (next === previous) return []
    const left = previous
    previous = next
    const events: StepEvent[] = []
    // Only a move to a later place in SCENES completes the scene that was left. This event comes
    // before the viewed event of the next scene.
    if (left && SCENES.indexOf(next) > SCENES.indexOf(left) && !completed.has(left)) {
      completed.add(left)
      events.push(eventFor('onboarding_step_completed', left, skipped))
    }
    if (!viewed.has(next)) {
      viewed.add(next)
      events.push(eventFor('onboarding_step_viewed', next))
    }
    return events
  }
}
