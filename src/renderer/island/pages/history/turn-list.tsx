/*
 * Renders the turns of one session as a list that the keyboard can scroll. Each turn shows its
 * time, prompt and outcome, then chips for the apps and actions, the pages it touched and the
 * memories it saved; parts without content are left out. Apps and links come ready filtered and
 * limited from the session facts, while actions and memories are shown as recorded.
 */
import { ArrowUpRightIcon } from '../../../shared/icons/line-icons.tsx'
import type { SessionTurn } from '../../../shared/work-sessions/session.ts'
import text from '../../controls/text.module.css'
import { OutsideLink, useOpenUrl } from '../../visuals/evidence-link.tsx'
import { AppTile, SiteTile } from '../entries/app-tile.tsx'
import styles from './history.module.css'
import { type TurnLink, turnAppTiles, turnLinks } from './session-facts.ts'

const TOOL_GLYPHS = new Map([
  ['open', '↗'],
  ['look', '◉'],
  ['computer', '⌖'],
  ['service', '⚡'],
  ['delegate', '⏱'],
  ['files', '▤'],
  ['session', '▸'],
  ['run', '⌘'],
  ['memory_write', '✦'],
  ['guide', '◎'],
  ['docs_fetch', '◫'],
])
/**
 * A tool without an entry gets a plain bullet, so a record with an unfamiliar tool name still
 * renders.
 */
export const actionGlyphFor = (tool: string): string => TOOL_GLYPHS.get(tool) ?? '•'

/**
 * A state outside this list, or none at all, counts as not failed.
 */
const FAILED_STATES = ['failed', 'blocked', 'error']

/**
 * A time of 0 or a missing one gives empty text instead of a clock time from 1970. The empty
 * locale list selects the reader's own time format.
 */
const clockOf = (at: number) =>
  at ? new Date(at).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' }) : ''

function TurnLinks({ links }: { links: TurnLink[] }) {
  // The hook must run before the early return, because React requires the same hooks on each
  // render even if the number of links changes.
  const { openUrl, failure } = useOpenUrl()
  if (links.length === 0) return null
  return (
    <>
      <ul className={styles.links}>
        {links.map(({ url, label, host }) => (
          <li key={url}>
            <OutsideLink href={url} title={url} onOpen={openUrl}>
              <SiteTile host={host} size={14} />
              <span className={text.oneLine}>{label}</span>
              <ArrowUpRightIcon />
            </OutsideLink>
          </li>
        ))}
      </ul>
      {failure}
    </>
  )
}

function Turn({ turn }: { turn: SessionTurn }) {
  // These defaults replace undefined only; a null in the record would still reach the length
  // checks below.
  const { at, prompt, outcome, ok, actions = [], memories = [] } = turn
  const apps = turnAppTiles(turn)
  // Only an explicit false marks the turn as failed, not a missing ok. React writes the attribute
  // as the text "true" or "false", so it is present in both cases and a style has to match its
  // value.
  return (
    <li className={styles.turn} data-failed={ok === false}>
      <time>{clockOf(at)}</time>
      <div>
        <p className={styles.prompt}>{prompt}</p>
        {outcome && <p className={styles.outcome}>{outcome}</p>}
        {apps.length + actions.length > 0 && (
          <ul className={styles.chips}>
            {apps.map((name) => (
              <li key={name}>
                <AppTile iconKey={name} label={name} size={14} />
                <span aria-hidden="true">{name}</span>
              </li>
            ))}
            {actions.map(({ tool, label, state = '' }, at) => {
              // Inside this callback, at is the action's position in the list and hides the turn's
              // time of the same name.
              const isFailed = FAILED_STATES.includes(state)
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: the record never changes
                <li key={at} data-failed={isFailed}>
                  <span aria-hidden="true">{actionGlyphFor(tool)}</span>
                  <span className={text.oneLine} title={label}>
                    {label}
                  </span>
                  {isFailed && <small>failed</small>}
                </li>
              )
            })}
          </ul>
        )}
        <TurnLinks links={turnLinks(turn)} />
        {memories.length > 0 && (
          <ul className={styles.memories} aria-label="New memories">
            {memories.map(({ text: memory }) => (
              <li key={memory}>
                <span aria-hidden="true">✦</span>
                {memory}
              </li>
            ))}
          </ul>
        )}
      </div>
    </li>
  )
}

/** What was asked in a session and what came of it, oldest first. */
export const HistoryTurnList = ({ turns }: { turns: SessionTurn[] }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls the list
  <ol className={styles.turns} aria-label="Asks" tabIndex={0}>
    {turns.map((turn, at) => (
      <Turn key={turn.id || at} turn={turn} />
    ))}
  </ol>
)
