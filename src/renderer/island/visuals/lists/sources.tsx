// biome-ignore-all lint/suspicious/noArrayIndexKey: a site may be named twice
import type { ReactNode } from 'react'
import type { SourceRow } from '../../../../shared/answers/visuals/lists.ts'
import { classNames } from '../../../shared/class-names.ts'
import { looksLikeHost, useSiteFavicon } from '../../../shared/icons/favicon.ts'
import { GlobeIcon } from '../../../shared/icons/line-icons.tsx'
import { Picture } from '../../../shared/icons/picture.tsx'
import text from '../../controls/text.module.css'
import kit from '../visuals.module.css'
import styles from './lists.module.css'

/**
 * A component of its own, because a hook can't be called inside the loop over the sources.
 */
function SiteMark({ domain }: SourceRow) {
  // The hook has to run on every render, so a name that doesn't look like a host is passed as
  // undefined instead of skipping the call. The globe is the fallback picture.
  const favicon = useSiteFavicon(looksLikeHost(domain) ? domain : undefined)
  return <Picture src={favicon} size={14} fallback={<GlobeIcon />} />
}

interface SourcesProps {
  sources: SourceRow[]
  /** Shows the names only, with the details as tooltips. */
  compact?: boolean
  /**
   * Replaces the default mark, and with it the favicon lookup.
   */
  renderMark?(source: SourceRow): ReactNode
  /**
   * Its presence turns each chip into a real button. The index is the position in `sources`, which
   * tells repeated sites apart.
   */
  onOpen?(source: SourceRow, index: number): void
}

export function Sources({ sources, compact = false, renderMark, onOpen }: SourcesProps) {
  const Chip = onOpen ? 'button' : 'div'
  return (
    <div className={compact ? kit.wrap : styles.sources} data-slot="sources">
      {sources.map((source, index) => (
        <Chip
          key={index}
          type={onOpen && 'button'}
          className={classNames(kit.panel, styles.source)}
          title={source.title}
          data-compact={compact}
          onClick={onOpen && (() => onOpen(source, index))}
        >
          {renderMark ? renderMark(source) : <SiteMark {...source} />}
          <span className={text.oneLine}>{source.domain}</span>
          {!compact && <span className={styles.detail}>{source.title}</span>}
        </Chip>
      ))}
    </div>
  )
}
