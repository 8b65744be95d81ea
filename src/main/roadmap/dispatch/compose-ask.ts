import { oneLine } from '../../../shared/util/one-line.ts'

const ASK_CHARS = 1200

export interface AskParts {
  ask: string
  mode: 'do' | 'show'
  phaseTitle: string
  stepTitle: string
  /** How much of the phase is left. */
  position: string
  folder: string
  repo: string
  stack: string
}

const asSentence = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`)

function headOf(ask: string, mode: AskParts['mode']): string {
  const most = ASK_CHARS - 1
  const line = oneLine(ask, most)
  if (!line) return ''
  const isShown = mode === 'show' && !/^show me how\b/i.test(line)
  const head = isShown ? oneLine(`Show me how to ${line[0]!.toLowerCase()}${line.slice(1)}`, most) : line
  const space = head.lastIndexOf(' ')
  return asSentence(head.length >= most && space > 0.6 * most ? head.slice(0, space).trim() : head)
}

/** Writes the ask that hands a step over: what to do, then as much of its place in the project as fits. */
export function composeDispatchTask({
  ask,
  mode,
  phaseTitle,
  stepTitle,
  position,
  folder,
  repo,
  stack,
}: AskParts): string {
  const head = headOf(ask, mode)
  if (!head) return ''
  const place = [phaseTitle, stepTitle].filter(Boolean).join(' — ')
  const context = [
    place && `Roadmap: ${place}${position && ` (${position})`}. Just this step.`,
    // A full stop would become part of the path.
    folder ? `Folder: ${folder}` : repo && `Repo: ${repo}`,
    stack && asSentence(`Stack: ${stack}`),
  ]
  let text = head
  for (const line of context) if (line && text.length + 1 + line.length <= ASK_CHARS) text += `\n${line}`
  return text
}
