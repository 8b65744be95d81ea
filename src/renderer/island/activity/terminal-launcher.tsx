/*
 * A collapsible form that starts a coding agent as a background task in one of the user's
 * projects. Opening it loads the project list and settles which project is chosen; submitting
 * sends the choices through `window.jarnIsland` and passes the new task's id to `onOpen`. The
 * state lives in the component and not in the form, so closing the form keeps the chosen agent,
 * project and any unsent request.
 */
import { type FormEvent, useEffect, useState } from 'react'
import { messageOf } from '../../../shared/util/message-of.ts'
import { PlusIcon } from '../../shared/icons/glyphs.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Field, FieldLabel } from '../../ui/kit/forms/field.tsx'
import { Input } from '../../ui/kit/forms/input.tsx'
import { takeKeyboard } from '../controls/keyboard.ts'
import text from '../controls/text.module.css'
import { SettingsSelect } from '../pages/rows/menu.tsx'
import styles from './activity.module.css'

/**
 * Limits the text in the field, before `submit` trims it.
 */
const REQUEST_MAX = 4000
/**
 * `as const` keeps the exact values, so `Agent` follows this list and a new entry here widens the
 * type and the menu together.
 */
const AGENTS = [
  { value: 'claude', label: 'Claude Code' },
  { value: 'codex', label: 'Codex' },
] as const
type Agent = (typeof AGENTS)[number]['value']

/** Starts a coding agent in one of the user's projects, as a background task. */
export function BackgroundTerminalLauncher({ onOpen }: { onOpen(taskId: string): void }) {
  const [open, setOpen] = useState(false)
  const [projects, setProjects] = useState<{ projectPath: string; projectName: string }[]>([])
  const [projectPath, setProjectPath] = useState('')
  const [provider, setProvider] = useState<Agent>('claude')
  const [goal, setGoal] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')

  // Runs on each opening, so the project list is read afresh and an old error is cleared.
  useEffect(() => {
    if (!open) return
    setError('')
    // Turned off when the form closes or the component goes away, so a late answer from an earlier
    // opening changes nothing.
    let current = true
    window.jarnIsland.getBackgroundProjects().then(
      (found) => {
        if (!current) return
        setProjects(found)
        // Uses the latest choice and not the one from when the load began. It is kept if still
        // listed; otherwise the first project is taken, or an empty path when there is none, which
        // blocks the start.
        setProjectPath((chosen) =>
          found.some((project) => project.projectPath === chosen) ? chosen : (found[0]?.projectPath ?? ''),
        )
      },
      () => current && setError('Project folders could not be loaded.'),
    )
    return () => {
      current = false
    }
  }, [open])

  // Success closes the form and clears only the request; failure leaves every field as it was, so
  // the user can try again.
  async function submit(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // The same condition disables the submit button. The request may be empty, but a project is
    // required.
    if (busy || !projectPath) return
    setBusy(true)
    setError('')
    try {
      const task = await window.jarnIsland.startBackgroundTask({
        kind: 'agent-task',
        trigger: 'launcher',
        provider,
        projectPath,
        goal: goal.trim(),
      })
      setOpen(false)
      setGoal('')
      onOpen(task.id)
    } catch (failure) {
      // A rejection that is not an `Error` gets a fixed sentence, since it may carry no readable
      // message.
      setError(failure instanceof Error ? messageOf(failure) : 'Terminal could not start.')
    } finally {
      // Runs after success and failure alike; otherwise the button would stay on "Starting…" after
      // an error.
      setBusy(false)
    }
  }

  return (
    <section className={styles.launcher}>
      {/* Not every font has the sign. */}
      <Button tone="plain" aria-expanded={open} aria-label="＋ New terminal" onClick={() => setOpen(!open)}>
        <PlusIcon />
        New terminal
      </Button>
      {open && (
        <form onSubmit={(event) => void submit(event)}>
          <Field>
            <FieldLabel>Agent</FieldLabel>
            <SettingsSelect
              label="Agent"
              value={provider}
              options={AGENTS}
              onChange={(agent) => setProvider(agent)}
            />
          </Field>
          <Field>
            <FieldLabel>Project</FieldLabel>
            <SettingsSelect
              label="Project"
              value={projectPath}
              options={projects.map((project) => ({
                value: project.projectPath,
                label: project.projectName,
              }))}
              disabled={projects.length === 0}
              onChange={(path) => setProjectPath(path)}
            />
          </Field>
          {projects.length === 0 && <p className={text.note}>Add a project folder in Workspaces first.</p>}
          <Field name="request">
            <FieldLabel>Request (optional)</FieldLabel>
            <Input
              maxLength={REQUEST_MAX}
              placeholder="What should this agent work on?"
              value={goal}
              onValueChange={setGoal}
              onPointerDown={takeKeyboard}
            />
          </Field>
          <p className={text.note}>
            Uses your existing CLI settings and rules. Changes happen directly in this project.
          </p>
          <Button type="submit" tone="ink" disabled={busy || !projectPath}>
            {busy ? 'Starting…' : 'Start terminal'}
          </Button>
          {error && (
            <p role="alert" className={text.note}>
              {error}
            </p>
          )}
        </form>
      )}
    </section>
  )
}
