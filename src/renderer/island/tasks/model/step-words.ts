import { taskCurrentPage } from '../../../../shared/speech/tasks/check-in.ts'
import type { BackgroundTask, BackgroundTaskStep, InterruptedCall } from '../../../../shared/tasks/task.ts'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { capitalised } from '../../../../shared/util/words.ts'

interface ToolWords {
  /** How the label of its steps begins. */
  lead: string
  past: string
  present: string
  /** For a step that doesn't say what it was about. */
  alone: string
}

const WORDS: Record<string, ToolWords> = {
  read_file: { lead: 'Read', past: 'read', present: 'reading', alone: 'read a file' },
  write_file: { lead: 'Write', past: 'changed', present: 'changing', alone: 'changed a file' },
  list_files: { lead: 'List', past: 'looked in', present: 'looking in', alone: 'looked through the project' },
  search: { lead: 'search', past: 'searched', present: 'searching', alone: 'searched the project' },
  run_command: { lead: 'run command', past: 'ran', present: 'running', alone: 'ran a command' },
  terminal: { lead: 'terminal', past: 'started', present: 'starting', alone: 'checked what it had started' },
  web_search: { lead: 'web search', past: 'looked up', present: 'looking up', alone: 'searched the web' },
  delegate_research: {
    lead: 'delegate research',
    past: 'researched',
    present: 'researching',
    alone: 'had a question researched',
  },
  agent_sessions: {
    lead: 'agent sessions',
    past: 'looked for sessions about',
    present: 'looking for sessions about',
    alone: 'looked at what your coding agents did',
  },
  find_tools: { lead: 'find tools', past: 'looked for', present: 'looking for', alone: 'looked for a tool' },
  plan_step: { lead: 'plan step', past: 'began', present: 'beginning', alone: 'went on in its plan' },
  ask_user: { lead: 'ask user', past: 'asked', present: 'asking', alone: 'asked you' },
}

/** The steps of the tool "browser", by their actions. Their labels read "browser open https://…". */
const IN_BROWSER: Record<string, string> = {
  open: 'opened',
  inspect: 'read the page',
  screenshot: 'took a picture of the page',
  click: 'pressed a control of the page',
  type: 'filled in a field of the page',
  key: 'pressed a key on the page',
  scroll: 'scrolled the page',
  upload: 'gave the page a file',
  dialog: 'answered a dialog of the page',
  list: 'looked through its pages',
  close: 'closed a page',
}

const wordsOf = (tool: string) => (Object.hasOwn(WORDS, tool) ? WORDS[tool] : undefined)

/** A step in plain words; empty for a step that its label already names. */
export function taskStepWords({ command, label }: Pick<BackgroundTaskStep, 'command' | 'label'>): string {
  if (command === 'browser') {
    const [, action = '', address = ''] = label.split(' ')
    const words = Object.hasOwn(IN_BROWSER, action) ? IN_BROWSER[action]! : ''
    return action === 'open' ? `${words} ${siteHost(address) || 'a page'}` : words
  }
  const words = wordsOf(command)
  if (!words || !label.startsWith(words.lead)) return ''
  const subject = label.slice(words.lead.length).trim()
  return subject && subject !== '.' ? `${words.past} ${subject}` : words.alone
}

export const stepLine = (step: BackgroundTaskStep) => capitalised(taskStepWords(step) || step.label)

/** Says what a call was doing when it was cut off. Its label begins with the name of its tool. */
export function interruptedCallWords({ name, label = name }: InterruptedCall): string {
  const subject = label.startsWith(name) ? label.slice(name.length).trim() : label
  const words = wordsOf(name)
  return capitalised(words && subject ? `${words.present} ${subject}` : label.replaceAll('_', ' '))
}

/** The host of the page that the task's browser shows; empty without one. */
export const currentHost = (task: BackgroundTask) => siteHost(taskCurrentPage(task)?.url ?? '')
