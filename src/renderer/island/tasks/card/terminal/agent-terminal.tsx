/*
 * Connects an on-screen terminal to the first resource of a task. One effect loads and opens the
 * terminal, and closes it when the task or resource changes; a second one polls it for output
 * until the task has finished. They share the terminal through a ref, which stays empty until the
 * dynamic import resolves. Reads, typed text and size changes go out through one control function,
 * whose failures appear below the terminal.
 */
import { useEffect, useRef, useState } from 'react'
import { providerName } from '../../../../../shared/tasks/provider-name.ts'
import { isFinished } from '../../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../../shared/tasks/task.ts'
import { errorText } from '../../../../shared/bridge/error-text.ts'
import { giveKeyboardTo } from '../../../controls/keyboard.ts'
import text from '../../../controls/text.module.css'
import type { OpenTerminal, TerminalOutput } from './open-terminal.ts'
import styles from './terminal.module.css'

const READ_MS = 80

/** The terminal in which the user works with the task's coding agent. */
export function AgentTerminal({ task }: { task: BackgroundTask }) {
  const { id: taskId } = task
  const hasEnded = isFinished(task)
  const resourceId = task.resources?.[0]?.id
  const element = useRef<HTMLDivElement>(null)
  const terminal = useRef<OpenTerminal>(undefined)
  const isRunning = useRef(false)
  // Set on every render, so that callbacks created once by the effect below see the current state
  // without opening the terminal again.
  isRunning.current = !hasEnded
  const [error, setError] = useState('')

  useEffect(() => {
    if (!resourceId) return
    // Cleared at cleanup: an import that resolves later then opens no terminal, and a late failure
    // sets no error.
    let isOpen = true
    const control = async (action: 'process-read' | 'process-input' | 'process-resize', input: object) => {
      try {
        const reply = await window.jarnIsland.controlBackgroundTask(taskId, action, {
          resourceId,
          ...input,
        } as never)
        setError('')
        return reply
      } catch (failure) {
        if (isOpen) setError(errorText(failure))
        // A failed read must reject, so that the terminal keeps its offset and the next poll asks
        // for the same output again.
        throw failure
      }
    }
    const send = (action: 'process-input' | 'process-resize', input: object) => {
      // Drops input once the task has finished. The catch is empty because control has already
      // shown the error.
      if (isRunning.current) control(action, input).catch(() => {})
    }
    // The library is large, and most tasks have no terminal.
    void import('./open-terminal.ts').then(({ openTerminal }) => {
      if (!isOpen) return
      terminal.current = openTerminal(element.current!, {
        read: (offset) => control('process-read', { offset }) as Promise<TerminalOutput>,
        type: (typed) => send('process-input', { text: typed }),
        resize: (cols, rows) => send('process-resize', { cols, rows }),
      })
      // The second effect's first update usually runs before the import resolves and finds no
      // terminal. A finished task has no timer either, so its output depends on this read.
      terminal.current.update().catch(() => {})
    })
    return () => {
      isOpen = false
      terminal.current?.close()
      terminal.current = undefined
    }
  }, [taskId, resourceId])

  useEffect(() => {
    const update = () => void terminal.current?.update().catch(() => {})
    // What the agent printed last.
    update()
    if (hasEnded) return
    // Ticks are skipped while the window is hidden; the kept offset lets the next visible tick
    // catch up.
    const timer = setInterval(() => !document.hidden && update(), READ_MS)
    return () => clearInterval(timer)
  }, [hasEnded])

  if (!resourceId) return null
  return (
    <section aria-label={`${providerName(task)} terminal`}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the terminal has a text field of its own */}
      <div
        ref={element}
        className={styles.terminal}
        onPointerDown={() => giveKeyboardTo(element.current!.querySelector('textarea')!)}
        // The agent takes Escape, which would close the island.
        onKeyDown={(event) => event.stopPropagation()}
      />
      {error && (
        <p role="alert" className={text.note} data-tone="danger">
          {error}
        </p>
      )}
    </section>
  )
}
