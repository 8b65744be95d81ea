import { type MouseEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { TaskAction, TaskControls } from '../../../../shared/tasks/controls.ts'
import { taskStanding } from '../../../../shared/tasks/standing.ts'
import { isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { numberOr, textOr } from '../../../../shared/util/json.ts'
import { errorText } from '../../../shared/bridge/error-text.ts'
import { backgroundTaskPrimaryAction } from '../model/card-facts.ts'

const PICTURE_SIZE = { width: 1280, height: 800 }

/** The picture of a page or simulator that a control returned. */
export interface AgentPreview {
  /** Names the resource. */
  id: string
  image: string
  url: string
  kind: string
  width: number
  height: number
}

type ControlInput = { [field: string]: unknown }

function previewOf(reply: ControlInput, input: ControlInput): AgentPreview | undefined {
  const { image, url, kind, width, height } = reply
  if (typeof image !== 'string') return undefined
  return {
    id: String(input.resourceId ?? ''),
    image,
    url: textOr(url, ''),
    kind: textOr(kind, 'browser'),
    width: numberOr(width, 0) || PICTURE_SIZE.width,
    height: numberOr(height, 0) || PICTURE_SIZE.height,
  }
}

export type AgentControls = ReturnType<typeof useTaskControls>

/** The state of the controls that act on one task. Only one of them runs at a time. */
export function useTaskControls(task: BackgroundTask) {
  const [busy, setBusy] = useState(false)
  const isBusy = useRef(false)
  const [error, setError] = useState('')
  const [preview, setPreview] = useState<AgentPreview>()
  const [diff, setDiff] = useState<string>()
  const [message, setMessage] = useState('')
  const primary = backgroundTaskPrimaryAction(task)
  // A page that opens on changes begins with them.
  const [isReading, setReading] = useState(
    () => taskStanding(task) === 'unapplied' && task.workspaceChanges === true,
  )
  const canApply =
    Boolean(diff?.trim()) &&
    isFinished(task) &&
    !task.applied &&
    !task.crew &&
    // The project may have turned out to have them already.
    task.workspaceChanges !== false
  // The next run changes more, which the user has not seen.
  if (diff !== undefined && (task.status === 'running' || task.status === 'queued')) setDiff(undefined)

  /** Runs one action, unless another one still runs. */
  async function alone(action: () => Promise<void>): Promise<void> {
    if (isBusy.current) return
    isBusy.current = true
    setBusy(true)
    setError('')
    try {
      await action()
    } catch (failure) {
      setError(errorText(failure))
    }
    isBusy.current = false
    setBusy(false)
  }

  const call = async (action: TaskAction, input: ControlInput): Promise<ControlInput> => ({
    ...(await window.jarnIsland.controlBackgroundTask(task.id, action, input as never)),
  })

  const control = (action: TaskAction, input: ControlInput = {}) =>
    alone(async () => {
      const reply = await call(action, input)
      const picture = previewOf(reply, input)
      if (picture) setPreview(picture)
      if (action === 'review') setDiff(textOr((reply as TaskControls['review']['result']).text, ''))
      if (action === 'message' || action === 'resume') {
        setMessage('')
        setPreview(undefined)
        setDiff(undefined)
      }
    })

  const readChanges = useEffectEvent(() => {
    if (isReading) void control('review').then(() => setReading(false))
  })
  useEffect(() => readChanges(), [])

  const open = (path: string, fallback: string) =>
    alone(async () => {
      const reply = await window.jarn.openResultArtifact(path).catch(() => undefined)
      if (!reply?.ok) throw new Error(reply?.error || fallback)
    })
  const openReport = () => open(task.reportPath ?? '', 'The report could not be opened.')

  function runPrimary(): Promise<void> {
    if (canApply) return control('apply')
    switch (primary?.action) {
      case undefined:
        return Promise.resolve()
      case 'open-report':
        return openReport()
      case 'open-results':
        return open(task.resultPath ?? '', 'The results folder could not be opened.')
      default:
        return control(primary!.action)
    }
  }

  /** Passes a click on the picture on to the page or simulator that it shows. */
  function clickPicture({ nativeEvent, currentTarget }: MouseEvent<HTMLElement>): void {
    if (!preview || busy) return
    const { width, height } = currentTarget.getBoundingClientRect()
    const at = {
      resourceId: preview.id,
      x: (nativeEvent.offsetX * preview.width) / width,
      y: (nativeEvent.offsetY * preview.height) / height,
    }
    void (preview.kind === 'simulator'
      ? control('simulator-input', { ...at, action: 'tap' })
      : control('browser-input', { ...at, action: 'click' }))
  }

  return {
    busy: busy || isReading,
    error,
    preview,
    /** The reviewed changes as a unified diff; empty when there are none. */
    diff,
    message,
    setMessage,
    canApply,
    /** Has its name before the changes are there, so that it takes no other button's place while one is pressed. */
    primaryLabel: canApply || isReading ? 'Apply changes' : primary?.label,
    control,
    send: (text: string) => control('message', { text }),
    runPrimary,
    openReport,
    openFile: (path: string) => open(path, 'This file could not be opened.'),
    clickPicture,
  }
}
