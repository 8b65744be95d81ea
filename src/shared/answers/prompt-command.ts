export interface PromptCommand {
  /** The question up to and including its "?" or ":". */
  lead: string
  command: string
}

const DOUBLE_QUOTED = /^(.+?[?:])\s+"(.{2,2000})"$/s
const BACKTICKED = /^(.+?[?:])\s+`(.{2,2000})`$/s
/** Tells a command or a file from a quoted word. */
const COMMAND_LIKE = /\s|^[./~]|\.[a-z\d]{1,5}$/i

function split(text: string, form: RegExp): PromptCommand | null {
  const [, lead, command] = form.exec(text) ?? []
  return lead && command?.trim() ? { lead: lead.trim(), command: command.trim() } : null
}

/** Finds a command that is quoted at the end of a question. */
export function extractCommandFromPrompt(prompt: string): PromptCommand | null {
  const text = prompt.trim()
  const quoted = split(text, DOUBLE_QUOTED)
  return quoted && COMMAND_LIKE.test(quoted.command) ? quoted : split(text, BACKTICKED)
}
