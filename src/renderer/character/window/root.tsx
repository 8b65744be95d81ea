import { useEffect, useState, useSyncExternalStore } from 'react'
import type { WorkActivity } from '../../../shared/ipc/computer-acts.ts'
import { Character } from '../character.tsx'
import type { CaptureState } from '../listening/capture-state.ts'
import { characterState } from '../outcomes/character-state.ts'
import type { CurrentTask } from '../task/current-task.ts'
import type { GuideState } from '../task/guide-state.ts'
import type { WindowLine } from './modules/live-line/mount.ts'

/** How long the character reacts to the end of a task. */
const SETTLE_MS = 2400

function useSettled(finished: GuideState['finished']): boolean {
  const [settledOn, setSettledOn] = useState<GuideState['finished']>()
  useEffect(() => {
    if (!finished) return
    const timer = setTimeout(setSettledOn, SETTLE_MS, finished)
    return () => clearTimeout(timer)
  }, [finished])
  return settledOn === finished
}

interface RootProps {
  /** Reports what the hands are doing, and null when they have stopped. */
  onWorkActivity: Window['jarn']['onWorkActivity']
  task: CurrentTask
  capture: CaptureState
  line: WindowLine['pose']
}

/** The character, posed for what the task, the microphone and the live line are doing. */
export function Root({ task, capture, line, onWorkActivity }: RootProps) {
  const guide = useSyncExternalStore(task.onStateChange, task.getState)
  const settled = useSettled(guide.finished)
  const phase = useSyncExternalStore(capture.onChange, capture.getPhase)
  const pose = useSyncExternalStore(line.onChange, line.getPose)
  const [activity, setActivity] = useState<WorkActivity | null>(null)
  useEffect(() => onWorkActivity(setActivity), [onWorkActivity])
  const voice = { recording: phase === 'recording', transcribing: phase === 'transcribing', voice: pose }
  const view = { ...guide, ...voice, ...(activity && { activity }) }
  return <Character state={characterState({ ...view, settled, finishedOk: guide.finished?.ok })} />
}
