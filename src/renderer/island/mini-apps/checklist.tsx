// biome-ignore-all lint/suspicious/noArrayIndexKey: items have no identity but their position
import { ProgressBar } from '../tiles/agent-plan.tsx'
import { Pill } from '../visuals/pill.tsx'
import { type MiniAppProps, useCopyButtons } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'
import { TickRow, useTicks } from './parts/ticks.tsx'

/**
 * Ticks are positions in `items` and not the items themselves, so they mean something just as long
 * as the list stays the same. The key set in `ChecklistMiniApp` guarantees that.
 */
function Checklist({ embed: { title, items }, actions }: MiniAppProps<'checklist'>) {
  // `flatMap` drops the empty arrays, which leaves the positions of the done items: done, open,
  // done gives `[0, 2]`.
  const { ticked, flip } = useTicks(items.flatMap(({ done }, index) => (done ? index : [])))
  const copyButton = useCopyButtons(actions)
  // An empty list gives 0 here instead of the NaN of 0 / 0. One of three gives 33.
  const percent = items.length && Math.round((ticked.length * 100) / items.length)
  // Built from the current ticks, not from the `done` flags that the embed came with.
  const taskList = items
    .map(({ text }, index) => `- [${ticked.includes(index) ? 'x' : ' '}] ${text}`)
    .join('\n')
  return (
    <>
      <Head title={title} lines={[`${ticked.length} of ${items.length} done (${percent}%)`]}>
        {copyButton(taskList, 'Checklist copied')}
      </Head>
      <ProgressBar aria-label="Items done" percent={percent} />
      <ul>
        {items.map(({ text, tag }, index) => (
          <TickRow key={index} text={text} ticked={ticked.includes(index)} onFlip={() => flip(index)}>
            <Pill>{tag}</Pill>
          </TickRow>
        ))}
      </ul>
    </>
  )
}

/** Keyed by content, because every update of the island may bring a new copy of the same list. */
export function ChecklistMiniApp(props: MiniAppProps<'checklist'>) {
  // A changed text, tag or `done` flag remounts the list and resets its ticks; a changed title
  // alone does not.
  return <Checklist key={JSON.stringify(props.embed.items)} {...props} />
}
