/*
 * Times how long a counting ask takes beyond what the tracker needs for its own replies. Each run
 * first reads the three pages directly, then puts the question through runConnectorAsk on the same
 * host, and keeps the difference of the two times. The median is reported against a limit of 500
 * ms.
 */
import type { Figure } from '../../../../scripts/figure.ts'
import { connectTracker } from './connected-tracker.testing.ts'
import { ParkedConnectorAsks } from './parked-asks.ts'
import { runConnectorAsk } from './run/run-connector-ask.ts'
import { ConnectorLatency } from './service-latency.ts'

const RUNS = 20
/**
 * At 100 issues a page, these three offsets cover all 230.
 */
const PAGES = ['0', '100', '200']

export default async function measureAsks(): Promise<Figure[]> {
  const { tracker, host } = await connectTracker({ issueCount: 230 })
  const tools = host.forTask()
  await tools.definitions('issues')
  // Takes the place of both model hooks, so a run that turns to the model fails instead of being
  // timed.
  const never = () => Promise.reject(new Error('The model was asked.'))
  const own: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const before = performance.now()
    for (const cursor of PAGES) await tools.callFull('tracker_list_issues', { cursor })
    const answeredAt = performance.now()
    const result = await runConnectorAsk(
      {
        host,
        turn: never,
        runTurnLoop: never,
        park: new ParkedConnectorAsks(),
        latency: new ConnectorLatency(),
      },
      { id: 'bench', ask: 'How many open issues are in Tracker?', service: 'tracker', verb: 'read' },
      new AbortController().signal,
    )
    if (result.outcome !== 'answered') throw new Error(result.detail)
    // Direct reads of 30 ms and an ask of 42 ms leave 12. Jitter can make this negative, hence the
    // floor of 0 below.
    own.push(performance.now() - answeredAt - (answeredAt - before))
  }
  tracker.close()
  // RUNS has to stay even: 20 gives index 10, while an odd number gives a fractional index and no
  // value.
  const median = own.toSorted((one, other) => one - other)[RUNS / 2]!
  return [
    {
      name: 'A count of 230 issues, over the time of the tracker',
      value: Math.max(0, median),
      limit: 500,
      unit: 'ms',
    },
  ]
}
