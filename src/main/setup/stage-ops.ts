/*
 * Connects the messages of the stage page to its window, the stored progress, the island and the
 * tour. Arguments are checked by schemas before a handler sees them. Requests that change
 * something mostly run through the stage's whileOpen wrapper, while reads of saved values are
 * answered directly. The tour request checks for an open stage itself, because ending a tour must
 * work without one.
 */
import { z } from 'zod'
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { SETUP_STEPS } from '../../shared/setup/card-steps.ts'
import { isSceneId, type SceneId } from '../../shared/setup/scenes.ts'
import { TOUR_START, TOUR_TARGETS, type TourTarget } from '../../shared/setup/tour.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import type { SetupNotch } from './notch.ts'
import type { Progress } from './progress.ts'
import type { Stage } from './windows/stage/stage-window.ts'

const fromStage = { callers: ['stage'] } as const

/**
 * isSceneId does the check at run time; the type argument alone would let any value through.
 */
const scene = z.custom<SceneId>(isSceneId)
const step = z.enum(SETUP_STEPS)
/**
 * A bad text or level is dropped and the patch still counts, whereas an unknown mode fails it.
 * With { mode: 'level', level: 'x' } the level is left out, and show falls back to 0.
 */
const notchPatch = z.object({
  mode: z.enum(['rest', 'listening', 'working', 'level', 'clear']),
  text: z.string().optional().catch(undefined),
  level: z.number().optional().catch(undefined),
})

export interface StageOpsDeps {
  messages: MessageEndpoint
  progress: Progress
  stage: Stage
  notch: Pick<SetupNotch, 'show'>
  relaunch(why: string): void
  setTourDemo(on: boolean): void
  /** Returns whether the control is on screen. Null ends the tour. */
  tourTo(target: TourTarget | null): Promise<boolean>
}

/** Registers the requests of the stage page about its window, its progress and the island. */
export function registerStageOps(deps: StageOpsDeps): void {
  const { progress, stage } = deps
  const ipc = createDomainIpcShim(deps.messages, IPC_DOMAIN.stage)

  const tell = stage.whileOpen

  ipc.on('jarn:stage:interactive', { ...fromStage, args: [z.boolean()] }, tell(stage.setStageInteractive))
  ipc.on(
    'jarn:stage:drag',
    { ...fromStage, args: [z.enum(['start', 'move', 'end'])] },
    tell(stage.dragStageWindow),
  )
  ipc.on('jarn:stage:notch', { ...fromStage, args: [notchPatch] }, tell(deps.notch.show))
  ipc.handle('jarn:stage:level', { ...fromStage, args: [z.enum(['low', 'top'])] }, tell(stage.setStageLevel))
  ipc.handle('jarn:stage:windowed', { ...fromStage, args: [z.boolean()] }, tell(stage.setStageWindowed))
  // Sends a copy of the bounds, so the reply is a plain object apart from the display's own.
  ipc.handle('jarn:stage:origin', fromStage, () => ({ ...stage.onboardingDisplay().bounds }))

  ipc.handle(
    'jarn:stage:scene',
    { ...fromStage, args: [scene] },
    tell((next) => progress.save('scene', next)),
  )
  ipc.handle('jarn:stage:savedScene', fromStage, progress.scene)
  ipc.handle(
    'jarn:stage:setupStep',
    { ...fromStage, args: [step] },
    tell((next) => progress.save('step', next)),
  )
  ipc.handle('jarn:stage:savedSetupStep', fromStage, progress.step)
  // Can only store true; the pick is taken back by clearing the progress elsewhere.
  ipc.handle(
    'jarn:stage:characterPicked',
    fromStage,
    tell(() => progress.save('characterPicked', true)),
  )
  ipc.handle(
    'jarn:stage:relaunchForScreen',
    { ...fromStage, args: [step] },
    tell((next) => {
      // Saved before the restart is scheduled, so that the new process finds this step when the
      // page asks for the saved one.
      progress.save('step', next)
      // The page gets its answer before the process ends.
      setImmediate(deps.relaunch, 'screen recording was granted during setup')
    }),
  )

  ipc.handle(
    'jarn:stage:tour',
    { ...fromStage, args: [z.enum([TOUR_START, ...TOUR_TARGETS]).nullable()] },
    async (event, target) => {
      // A closed stage may only end its tour.
      if (target !== null && !stage.isOpenPage(event)) return false
      // The start is no control to point at, so it only switches the sample records on and never
      // reaches tourTo.
      if (target === TOUR_START) {
        deps.setTourDemo(true)
        return true
      }
      const isShown = await deps.tourTo(target)
      // Runs after tourTo(null) has ended the tour, so the sample records stay until then. Other
      // targets leave them as they are.
      if (target === null) deps.setTourDemo(false)
      return isShown
    },
  )
}
