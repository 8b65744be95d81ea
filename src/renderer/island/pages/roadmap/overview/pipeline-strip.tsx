/*
 * Draws facts as an ordered strip of hops with arrows between them. An arrow counts as broken when
 * the hop on either side needs attention, so with three hops a problem in the middle one breaks
 * both arrows.
 */
import { Fragment } from 'react'
import type { FactState, ProjectFact } from '../model/records.ts'
import styles from './overview.module.css'
import { ToolMark } from './tool-mark.tsx'

/**
 * The sign shown for a state. The table below holds the words that a screen reader gets in its
 * place, and both must cover every state.
 */
const GLYPHS: Record<FactState, string> = { ok: '✓', attention: '!', missing: '·', unknown: '?' }
const SPOKEN: Record<FactState, string> = {
  ok: 'fine',
  attention: 'needs attention',
  missing: 'missing',
  unknown: 'not verified',
}

function Hop({ fact }: { fact: ProjectFact }) {
  const { tool, label, value, detail, state } = fact
  // A fine or missing fact speaks through its value. The other two states explain themselves with
  // the detail, or with the value when the detail is empty.
  const shown = state === 'ok' || state === 'missing' ? value : detail || value
  return (
    <li className={styles.hop} data-state={state}>
      {tool ? (
        <ToolMark logo={tool.logo} label={value} size={24} />
      ) : (
        <i className={styles.noMark} aria-hidden="true" />
      )}
      <small>{label}</small>
      <span title={shown}>
        <b role="img" aria-label={SPOKEN[state]}>
          {GLYPHS[state]}
        </b>
        <span className={styles.hopText}>{shown}</span>
      </span>
    </li>
  )
}

/** The way of the project from its code to its live site. */
export const PipelineStrip = ({ hops }: { hops: readonly ProjectFact[] }) => (
  <ol className={styles.pipeline} aria-label="Project pipeline">
    {hops.map((fact, at) => (
      <Fragment key={fact.key}>
        {at > 0 && (
          <li
            className={styles.arrow}
            data-broken={[hops[at - 1]!, fact].some(({ state }) => state === 'attention')}
            aria-hidden="true"
          />
        )}
        <Hop fact={fact} />
      </Fragment>
    ))}
  </ol>
)
