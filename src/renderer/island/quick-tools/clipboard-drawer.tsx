/*
 * Shows the clipboard history with a search, tabs by kind, and buttons to copy, pin and remove
 * entries. The list comes from `listClipboard` and is replaced whenever `onClipboardChanged`
 * reports a new one. The rows and the clear action only call the bridge and do not touch the list
 * themselves, so their effect shows once such a report arrives.
 */
import { useEffect, useState } from 'react'
import type { ClipboardItem } from '../../../shared/daily/clipboard.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { GlassTabs } from '../../ui/glass/controls/glass-tabs.tsx'
import { BareButton, Button, IconButton } from '../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../ui/kit/controls/rest-of-press.ts'
import { Input } from '../../ui/kit/forms/input.tsx'
import { ConfirmQuestion } from '../pages/rows/confirm-question.tsx'
import { useFetched } from '../pages/rows/use-fetched.ts'
import {
  CATEGORY_LABELS,
  CLIPBOARD_FILTER_TABS,
  type ClipboardTab,
  filterClipboardItems,
  formatClipboardAge,
} from './clipboard-items.ts'
import styles from './quick-tools.module.css'

const COPIED_MS = 1600

function ClipboardRow({ item }: { item: ClipboardItem }) {
  const { id, text, preview, category, pinned, copiedAt } = item
  const { copyClipboard, pinClipboard, removeClipboard } = window.jarnDaily
  // A count rather than a flag, so that each further copy runs the effect again and restarts the
  // time. After copies at 0 and 1000 ms the row says "Copied" until 2600 ms; a flag that is
  // already true would let it end at 1600.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    // The reset to 0 runs the effect once more, and this keeps it from starting another timer.
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copies])

  async function copy(): Promise<void> {
    // A rejected call counts as not copied, so the row just goes on showing the age.
    const { ok } = await copyClipboard(id).catch(() => ({ ok: false }))
    if (ok) setCopies((count) => count + 1)
  }

  // The age is worked out while rendering and no timer renews it, so it moves on only when the row
  // renders again.
  return (
    <li className={styles.copied}>
      <BareButton className={styles.item} title="Click to copy" onClick={copy}>
        <span className={styles.preview}>{preview || text}</span>
        <span className={styles.below}>
          {CATEGORY_LABELS[category]} · {copies > 0 ? 'Copied' : formatClipboardAge(copiedAt, Date.now())}
        </span>
      </BareButton>
      <Button
        small
        tone="plain"
        title={pinned ? 'Unpin item' : 'Pin item'}
        onClick={() => void pinClipboard(id, !pinned).catch(() => {})}
      >
        {pinned ? 'Pinned' : 'Pin'}
      </Button>
      <IconButton
        label="Remove clipboard item"
        title="Remove"
        // The second click of a double click finds the next item in this place.
        onClick={(event) => isFurtherClick(event) || removeClipboard(id).catch(() => {})}
      >
        <XIcon />
      </IconButton>
    </li>
  )
}

/** What the user copied. A press copies it again. */
export function ClipboardDrawer() {
  // The list is empty until the first fetch is done, so `isLoading` is needed to tell that from an
  // empty history.
  const { value: items, isLoading, set } = useFetched<ClipboardItem[]>(window.jarnDaily.listClipboard, [])
  const [tab, setTab] = useState<ClipboardTab>('all')
  const [query, setQuery] = useState('')
  const [isClearing, setIsClearing] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `set` only replaces the value
  useEffect(() => window.jarnDaily.onClipboardChanged(set), [])

  // This return must stay below the hooks, since React needs the same hooks in each render, also
  // when the history becomes empty. During loading the paragraph is blank, so the hint does not
  // flash up before the items.
  if (items.length === 0)
    return <p className={styles.headline}>{isLoading ? '' : 'What you copy shows up here.'}</p>
  // The filter runs on each render and leaves `items` whole. An empty result therefore says
  // "Nothing like that." and keeps the search and tabs in place to change it.
  const shown = filterClipboardItems(items, tab, query)
  // "Clear history" only opens the question in its place; `clearClipboard` runs once that is
  // confirmed.
  return (
    <div className={styles.drawer}>
      <Input
        type="search"
        aria-label="Search the clipboard"
        placeholder="Search"
        value={query}
        onValueChange={setQuery}
      />
      <GlassTabs
        aria-label="Kind of text"
        size="sm"
        options={CLIPBOARD_FILTER_TABS}
        value={tab}
        onValueChange={setTab}
      />
      {shown.length > 0 ? (
        <ul className={styles.list}>
          {shown.map((item) => (
            <ClipboardRow key={item.id} item={item} />
          ))}
        </ul>
      ) : (
        <p className={styles.headline}>Nothing like that.</p>
      )}
      {isClearing ? (
        <ConfirmQuestion
          question="Clear the clipboard history?"
          action="Clear"
          onConfirm={() => window.jarnDaily.clearClipboard()}
          onClose={() => setIsClearing(false)}
        />
      ) : (
        <Button small tone="plain" onClick={() => setIsClearing(true)}>
          Clear history
        </Button>
      )}
    </div>
  )
}
