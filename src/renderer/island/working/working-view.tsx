/*
 * Shows a running task in a strip: the mirrored state is reduced to one short line for
 * `IntentLine`, with context chips, further content and a text field below. Until the action is
 * known or a delay has passed, the line repeats the user's ask. Pressing stop changes the local
 * `stopped` state, which the expression, the bars and the line all follow.
 */
import { type ReactNode, useState } from 'react'
import type { IslandState } from '../../../shared/island/state.ts'
import { EXPRESSION } from '../../shared/character/messages.ts'
import { StopIcon, XIcon } from '../../shared/icons/glyphs.tsx'
import { IconButton } from '../../ui/kit/controls/button.tsx'
import { Strip } from '../controls/strip.tsx'
import { ContextChips } from './context-chips.tsx'
import { IntentLine } from './intent-line.tsx'
import { ThinkingMark } from './thinking-indicator.tsx'
import { useWorkingLabel } from './use-working-label.ts'
import { simpleHint, workingStateWord } from './wording.ts'

interface WorkingViewProps {
  mirror: IslandState
  cutout: boolean
  /** Takes a text while the task runs. */
  field: ReactNode
  /**
   * Sits between the context chips, which come from `mirror`, and the field.
   */
  chips: ReactNode
  /** Resolves once the request to stop has been handled. */
  onStop(): Promise<void>
  onSize(height: number): void
}

export function WorkingView({ mirror, cutout, field, chips, onStop, onSize }: WorkingViewProps) {
  const { intent, workingLabel, intentApp, thinking, autopilot, task, transcript, routeWord } = mirror
  const [stopped, setStopped] = useState(false)
  // Empty strings fall through as well, so a blank intent gives way to the label; the full text
  // becomes the tooltip.
  const detail = intent || workingLabel || ''
  const word = workingStateWord(detail, routeWord)
  // The second word is what an empty intent would give. If both are equal, nothing specific is
  // known, and the label waits 1200 ms from mounting because `busy` is constant here. An ask that
  // is empty too leaves the wording to `IntentLine`.
  const labelShown = useWorkingLabel(true, word !== workingStateWord('', routeWord))
  // Until there is something to report, the strip repeats the ask.
  const line = labelShown ? word : simpleHint(task || transcript || '')

  async function stop(): Promise<void> {
    // Set before the request, so the strip reacts at once instead of after the answer.
    setStopped(true)
    await onStop()
    // If the view is still mounted once the request is handled, it shows work again.
    setStopped(false)
  }

  const trail = (
    <>
      <ThinkingMark active={!stopped} />
      <IconButton small label="Stop" onClick={() => void stop()}>
        {autopilot ? <XIcon /> : <StopIcon />}
      </IconButton>
    </>
  )
  return (
    <Strip
      label="Working"
      expression={stopped ? EXPRESSION.sad : undefined}
      trail={trail}
      below={
        <>
          <ContextChips chips={mirror.contextChips ?? []} loading={mirror.contextLoading} />
          {chips}
          {field}
        </>
      }
      onSize={onSize}
    >
      <IntentLine
        text={line}
        app={intentApp}
        centered={cutout}
        detail={detail}
        thinking={thinking}
        stopped={stopped}
        autopilot={autopilot}
      />
    </Strip>
  )
}
