/*
 * Writes the instructions for the model out of the ask, the service, the optional project and the
 * current time. The user's words and the project name are cleaned and cut before they go between
 * quotes. The first line holds the ask alone, and the rest is one paragraph of rules that ends
 * with how the answer should sound.
 */
import type { ConnectorAskRequest } from '../../../../shared/connectors/asks.ts'
import { CONNECTOR_WALK_OFFER } from '../../../../shared/connectors/asks.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

const MAX_ASK_CHARS = 1500
const MAX_PROJECT_CHARS = 120

const CONNECTOR_SCOPE_RULES = `Answer exactly what was asked, over everything it covers. "My" means what is assigned to or owned by the user, so find out who they are when the tools can tell. Use the filters of a tool instead of sorting out its results, and one call where one is enough. Take times in the user's own time zone. When a name matches several items, take the one that was changed last and name it. Before you create something that the user thinks may exist already, look for it, also under other words; when it is there, create nothing, name it, and ask whether to change that one instead. Never guess an id, a number or a date. When the tools can't answer the question, say what is missing. `

/** What the model is asked to do. The choice of tools reads the user's words back from the first line. */
export function connectorGoal(
  { ask, project = '' }: Pick<ConnectorAskRequest, 'ask'> & { project?: string | undefined },
  service: string,
  now: Date,
): string {
  // Line breaks become spaces, or a long dictated ask would spill over the first line and be read
  // back only in part. Cleaning comes before the cut, so the 1500 characters are not spent on
  // spaces.
  const said = cutCharsSafe(ask.replace(/\s+/g, ' ').trim(), MAX_ASK_CHARS)
  // A quote in the name would close the quoted text early, so quotes and line breaks turn into a
  // space: Shop"\none" becomes Shop one. A name of nothing else ends up empty and drops the
  // project sentence.
  const name = cutCharsSafe(project.replace(/[\r\n"]+/g, ' ').trim(), MAX_PROJECT_CHARS)
  const own = name
    ? `This is about the user's own project "${name}". Query that project's data; do not list other projects. `
    : ''
  // Local hours and minutes with two digits each, so five past nine reads 09:05.
  const time = [now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
  // The pieces are joined with nothing between them, so each one brings its own space or line
  // break at the end.
  return [
    `The user asked Jarn, their voice assistant: "${said}"\n`,
    `Do this directly through the connected ${service} tools (search for the right one if it is not loaded). `,
    own,
    `There is no project here: do not use files, commands or web search. Do not ask the user questions; take the most reasonable reading of the ask. A change to the service asks the user first; if they decline, say what you would have written and stop. Today is ${now.toDateString()} (local time ${time}). `,
    CONNECTOR_SCOPE_RULES,
    `Finish with one or two short plain sentences Jarn can say out loud. For a list or a count: the total first, then the most recent one by its identifier and then its title (You have 4 open issues in Tracker, the most recent being ENG-42, Login fails.), then, when there is more than one, ask "${CONNECTOR_WALK_OFFER}" Otherwise: the answer or what changed. No Markdown, no lists, no headings.`,
  ].join('')
}
