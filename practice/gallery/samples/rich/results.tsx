/*
 * Provides two pages that panel samples put in place of the history tab, one with results from
 * connectors and one with results of coding tasks. The constants are fixed data for the views, and
 * the handlers do nothing, so a click on a link or a task has no effect.
 */
import { ConnectorResultView } from '../../../../src/renderer/island/results/connectors/result-view.tsx'
import { ConnectorSourceChip } from '../../../../src/renderer/island/results/connectors/source-chip.tsx'
import { Inline, TaskInline } from '../../../../src/renderer/island/results/inline.tsx'
import { SetupRunList } from '../../../../src/renderer/island/results/setup-run-list.tsx'
import { TaskDiff } from '../../../../src/renderer/island/results/task-diff.tsx'
import { NumberTicker } from '../../../../src/renderer/island/visuals/figures/number-ticker.tsx'
import type { SetupRunView } from '../../../../src/shared/coding/setup-steps.ts'

/**
 * The counts in the hunk header must fit the lines: one shared line plus one removed, or one
 * added, makes 2 on each side. The space before the first const marks it as unchanged and must
 * stay.
 */
const DIFF = `diff --git a/src/totals.ts b/src/totals.ts
--- a/src/totals.ts
+++ b/src/totals.ts
@@ -8,2 +8,2 @@
 const net = price - coupon
-return withTax(withTax(net))
+return withTax(net)`

const items = [{ title: 'Fix the tax', subtitle: 'In progress', url: 'https://tracker.example/1' }]
/**
 * Each row needs as many cells as there are columns, here two.
 */
const table = {
  title: 'Issues',
  columns: ['Title', 'State'],
  rows: [{ cells: ['Fix the tax', 'Open'] }, { cells: ['Search accents', 'Done'] }],
  more: 12,
  moreUnknown: true,
  url: 'https://tracker.example/',
}
/**
 * One call succeeded with a duration and one failed without, so the opened chip shows both.
 */
const source = {
  service: 'Linear',
  icon: 'linear',
  tools: [
    { tool: 'linear_list_issues', kind: 'read', ok: true, ms: 420 },
    { tool: 'createIssue', kind: 'write', ok: false },
  ],
  links: items,
}
/**
 * done and total are written by hand and must match the steps, now 1 of 2.
 */
const RUN: SetupRunView = {
  id: 'run',
  title: 'Setup steps from Claude Code',
  done: 1,
  total: 2,
  steps: [
    { id: 'key', label: 'create an API key in Stripe', status: 'done' },
    { id: 'mail', label: 'confirm the address in Resend', status: 'needs_you', taskId: 'task' },
  ],
}

const PAGE = { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 12, padding: 12 }

export const ConnectorViews = () => (
  <div style={PAGE}>
    <ConnectorResultView card={{ service: 'Linear', kind: 'found', items, table }} />
    <ConnectorResultView card={{ service: 'Linear', kind: 'changed', items, more: 1 }} />
    <ConnectorSourceChip source={source} defaultOpen />
  </div>
)

export const TaskViews = () => (
  <div style={PAGE}>
    <p>
      <NumberTicker value={12345} /> <Inline text="lines **read** in `src`." />{' '}
      <TaskInline
        text="See **[the report](report.md)** and *https://example.com*."
        artifactRoot="/run"
        onOpen={() => {}}
      />
    </p>
    <TaskDiff text={DIFF} />
    <SetupRunList run={RUN} onOpenTask={() => {}} />
  </div>
)
