import { QUICK_COPY } from './commands/quick-copy.ts'

type Reply = Record<string, unknown>

/** What some commands print is a part of their reply. */
const parts: Record<string, (reply: Reply, args: readonly string[]) => unknown> = {
  dump: ({ elements, ...rest }, args) => {
    const hasBudget = args.some((arg) => /^--(budget|total)-ms=/.test(arg))
    const all = { elements: elements ?? [], partial: false, ...(elements ? rest : {}) }
    return hasBudget ? all : all.elements
  },
  runningapps: ({ apps, front }) => (front ? { front, apps } : apps),
  audiovol: ({ volume }, args) => (args.length > 0 ? 'ok' : volume),
  audiomute: ({ muted }) => Number(muted),
  apptabs: ({ windows }) => windows ?? [],
  [QUICK_COPY]: (reply) =>
    [{ event: 'work-activity', value: 'reading' }, reply].map((line) => JSON.stringify(line)).join('\n'),
}

const refused = ({ ok, error }: Reply) => ok === false && error !== 'not-trusted'

/** Formats a command's reply as a one-shot run prints it. "usage" and unknown commands exit with 2. */
export function printedRun([word = '', ...args]: readonly string[], reply: unknown) {
  const { error } = (reply ?? {}) as Reply
  const part = Object.hasOwn(parts, word) && !refused(reply as Reply) ? parts[word] : undefined
  const printed = part ? part(reply as Reply, args) : reply
  const out = `${typeof printed === 'string' ? printed : JSON.stringify(printed)}\n`
  return { out, err: '', code: error === 'usage' || error === 'unknown-command' ? 2 : 0 }
}
