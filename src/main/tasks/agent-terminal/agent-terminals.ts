import { join } from 'node:path'
import { providerName } from '../../../shared/tasks/provider-name.ts'
import type { BackgroundTask, TaskResource } from '../../../shared/tasks/task.ts'
import { asObject, type JsonObject } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import type { AgentTerminals } from '../contract/agent-terminals.ts'
import { boundedOutput } from '../records/step-output.ts'
import type { Redact } from '../redact.ts'
import { type ConfiguredCliSession, createAgentSession, type SessionDeps } from './session.ts'

const OUTPUT_CHARS = 4000
const ERROR_CHARS = 2000
/** An agent draws several times a second, and every change of a record is stored and goes to all pages. */
const RECORD_MS = 2000
const LOGS_FOLDER = 'terminal-logs'
const ENDED_WITH_JARN = 'This terminal ended when Jarn stopped. Start a new terminal to continue.'

interface AgentTerminalsDeps extends SessionDeps {
  /** Holds a folder for each task. */
  folder: string
  redact: Redact
}

/** The end of a terminal as the card's line. */
function endLine(label: string, exitCode: number | null): string {
  if (exitCode === 0) return `${label} session ended. Any changes were made directly in the project.`
  const withCode = exitCode === null ? '' : ` with code ${exitCode}`
  return `${label} exited${withCode}. Review its terminal output.`
}

/** What is left of a terminal after a restart. */
function storedTerminal(
  task: BackgroundTask,
  action: string,
  { resourceId, offset = 0 }: JsonObject,
): object {
  if (action !== 'process-read') return { ended: true, message: ENDED_WITH_JARN }
  const resource = task.resources?.find(({ id }) => id === resourceId) ?? task.resources?.[0]
  const text = resource?.output ?? ''
  return {
    output: offset === 0 ? text.replaceAll('\n', '\r\n') : '',
    offset: text.length,
    truncated: false,
    status: 'stopped',
    exitCode: resource?.exitCode ?? null,
    ended: true,
    message: ENDED_WITH_JARN,
  }
}

/** Keeps the terminal of each coding agent's task, and writes on the record what becomes of it. */
export function createAgentTerminals({ folder, redact, ...deps }: AgentTerminalsDeps): AgentTerminals {
  const sessions = new Map<string, { session: ConfiguredCliSession; cancel(): void; isClosed: boolean }>()

  const shown = (session: ConfiguredCliSession): TaskResource[] =>
    session.list().map((row) => ({ ...row, output: boundedOutput(redact(row.output ?? ''), OUTPUT_CHARS) }))

  /** Returns whether the terminal has ended. */
  function updateCliTask(task: BackgroundTask, session: ConfiguredCliSession): boolean {
    const resources = shown(session)
    const [terminal] = resources
    if (!terminal) return false
    const label = providerName(task)
    const exitCode = terminal.exitCode ?? null
    const hasEnded = task.status === 'running' && terminal.status === 'stopped'
    task.resources = resources
    if (hasEnded) {
      task.status = exitCode === 0 ? 'completed' : 'failed'
      task.summary = endLine(label, exitCode)
      if (exitCode !== 0) task.error = task.summary
    } else if (task.status === 'running') {
      task.summary = `${label} is running in this project. Use its terminal for instructions and approvals.`
    }
    Object.assign(task.steps[0]!, { output: terminal.output, exitCode, status: task.status })
    return hasEnded
  }

  function close(taskId: string): TaskResource[] | undefined {
    const held = sessions.get(taskId)
    if (!held) return undefined
    held.isClosed = true
    held.session.close()
    return shown(held.session)
  }

  return {
    close,

    startCliTask(task, { changed, cancel }) {
      const label = providerName(task)
      task.summary = `Starting ${label} in this project`
      task.steps.push({
        label: `${label} terminal`,
        command: task.provider,
        status: 'running',
        output: '',
        exitCode: null,
      })
      const session = createAgentSession(deps, {
        taskId: task.id,
        provider: task.provider,
        projectPath: task.projectPath,
        logsFolder: join(folder, task.id, LOGS_FOLDER),
        onChange() {
          const [terminal] = session.list()
          if (task.resources && terminal?.status === 'running') {
            notice ??= setTimeout(update, RECORD_MS)
            unrefTimer(notice)
          } else update()
        },
      })
      let notice: NodeJS.Timeout | undefined
      function update(): void {
        clearTimeout(notice)
        notice = undefined
        if (!held.isClosed) changed(updateCliTask(task, session))
      }
      const held = { session, cancel, isClosed: false }
      sessions.set(task.id, held)
      session.start(task.goal).catch((error) => {
        if (held.isClosed) return
        held.isClosed = true
        session.close()
        const message = redact(messageOf(error)).slice(0, ERROR_CHARS)
        task.status = 'failed'
        task.error = message
        task.summary = message
        Object.assign(task.steps[0]!, { status: 'failed', output: message })
        changed(true)
      })
    },

    async controlCliTask(task, action, given) {
      const input = asObject(given) ?? {}
      if (!['process-read', 'process-input', 'process-resize', 'stop-resource'].includes(action))
        throw new Error(
          'This CLI works directly in the project. Use its terminal; start a new terminal after it ends. Jarn pause, resume, and patch controls do not apply.',
        )
      const held = sessions.get(task.id)
      if (!held) return storedTerminal(task, action, input)
      const { session, cancel } = held
      const id = String(input.resourceId)
      const resource = session.list().find((row) => row.id === id)
      if (!resource) throw new Error('This terminal does not belong to this task.')
      if (action === 'process-read') {
        const { status, exitCode = null } = resource
        return { ...session.readOutput(id, Number(input.offset ?? 0)), status, exitCode }
      }
      if (task.status !== 'running')
        throw new Error('This terminal has ended. Start a new terminal to continue.')
      if (action === 'process-input') session.input(id, input.text as string)
      else if (action === 'process-resize') session.resize(id, Number(input.cols), Number(input.rows))
      else cancel()
      return {}
    },

    forget(taskId) {
      close(taskId)
      sessions.delete(taskId)
    },
  }
}
