// biome-ignore-all lint/suspicious/noArrayIndexKey: a tool may be called twice

import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { siteHost } from '../../../../shared/util/site-host.ts'
import { withoutWaiting } from '../../../shared/bridge/without-waiting.ts'
import { classNames } from '../../../shared/class-names.ts'
import { ConnectorMark } from '../../../shared/icons/marks/connector-mark.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { ToolTile } from '../../tiles/tool-tile.tsx'
import { joined } from '../../visuals/labels.ts'
import { Sources } from '../../visuals/lists/sources.tsx'
import kit from '../../visuals/visuals.module.css'
import styles from '../results.module.css'
import { chipSource, toolLabel } from './views.ts'

/**
 * 850 gives "850 ms" and 1240 gives "1.2 s".
 */
const durationText = (ms: number) => (ms < 1000 ? `${Math.round(ms)} ms` : `${(ms / 1000).toFixed(1)} s`)

interface ConnectorSourceChipProps {
  source: unknown
  /**
   * Called on each press of the chip, both when it opens and when it closes.
   */
  onResize?(): void
  defaultOpen?: boolean
}

/** Names the service that an answer came from. Opened, it lists the calls that were made. */
export function ConnectorSourceChip({ source, onResize, defaultOpen = false }: ConnectorSourceChipProps) {
  // defaultOpen counts only at the first render; a later change of it does not open or close the
  // chip. The hook stands before the early return because React needs the same hooks on each
  // render.
  const [open, setOpen] = useState(defaultOpen)
  // The source is of unknown shape, and chipSource decides whether there is something to show.
  // Without a result the chip is left out.
  const shown = chipSource(source)
  if (!shown) return null
  // In the list of links below, the fields change their roles: domain carries the visible name,
  // which is the link's title or else its host, and title carries the full address. That is why
  // renderMark and onOpen read the url from title. Changing one of the three means changing the
  // others.
  const { service, icon, tools, links } = shown
  return (
    <div className={kit.stack}>
      <Button
        small
        className={styles.chip}
        aria-label={`Source: ${service}, ${tools.length} ${tools.length === 1 ? 'tool' : 'tools'}`}
        aria-expanded={open}
        onClick={() => {
          // The new state is drawn only after this handler ends, so onResize runs before the panel
          // has appeared or gone. A caller that measures the height has to wait for the next
          // render.
          setOpen(!open)
          onResize?.()
        }}
      >
        <ConnectorMark icon={icon} name={service} />
        {service}
        <ChevronDown size={12} aria-hidden="true" />
      </Button>
      {open && (
        <section className={classNames(kit.panel, kit.padded, kit.stack)} aria-label={`${service} source`}>
          <p className={kit.sub}>Tools {tools.length}</p>
          {tools.map(({ tool, writes, ok, ms }, index) => (
            <p key={index} className={kit.line}>
              <i className={styles.dot} data-ok={ok} />
              <span className={kit.grow}>{toolLabel(tool, service)}</span>
              <span className={kit.mono}>
                {joined(writes ? 'change' : 'read', ok ? durationText(ms) : 'failed')}
              </span>
            </p>
          ))}
          <Sources
            compact
            sources={links.map(({ title, url }) => ({ domain: title || siteHost(url), title: url }))}
            renderMark={({ title: url }) => <ToolTile label={siteHost(url)} size={12} />}
            onOpen={({ title: url }) => withoutWaiting(() => window.jarn.openUrl(url))}
          />
        </section>
      )}
    </div>
  )
}
