/*
 * Drives the sign-in, campaign and tracking calls of the analytics modules and judges them by the
 * events that a test service received and by what storage holds. A second launch within a test
 * plays the next run of the same install, so ids and campaigns set before it must come back from
 * storage. Sends finish in the background, which is why several expectations are polled with
 * soon.passes.
 */
import { expect, it } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { analyticsForTests } from '../../reporting/analytics/analytics.testing.ts'
import { pickAdAttribution, setAttribution } from './first-touch.ts'
import { identify, reset } from './identity.ts'
import { track } from './track.ts'
import { setWebDistinctId, storedWebDistinctId } from './web-visitor.ts'

const analytics = analyticsForTests()

/**
 * Keeps just the $identify events that mergeWebDistinctId sends, as pairs of visitor id and
 * account id.
 */
const merges = async () =>
  (await analytics.received('$identify'))
    .filter(({ properties }) => properties.merge_source === 'web_deeplink')
    .map(({ properties }) => [properties.$anon_distinct_id, properties.distinct_id])

it('links the web visitor to the first account that signs in, and retries until acknowledged', async () => {
  await analytics.launch()
  setWebDistinctId('no id')
  // The id is trimmed before it is tested and stored. Nobody has signed in yet, so it stays
  // pending without an owner and counts as ada's.
  setWebDistinctId(' visitor-1 ')
  expect(await storedWebDistinctId(analytics.storage, 'ada')).toBe('visitor-1')
  await analytics.received()
  // While the service answers 500, the link is not acknowledged and the id must stay in storage,
  // so that the next launch can send it again.
  await analytics.service.control.begin({ path: '/batch/', answer: 500, times: 2 })
  identify('ada')
  await soon.passes(async () => {
    const requests = await analytics.service.control.requests()
    expect(requests.filter(({ status }) => status === 500)).not.toHaveLength(0)
  })
  await analytics.service.control.end()
  expect(await merges()).toEqual([])

  await analytics.launch()
  identify('ada')
  await soon.passes(async () => expect(await merges()).toEqual([['visitor-1', 'ada']]))
  // Repeating visitor-1 adds no merge, whether its link is still in flight (mergingWebId) or
  // already acknowledged (mergedWebId). The new visitor-2 brings the count to 2.
  setWebDistinctId('visitor-1')
  setWebDistinctId('visitor-2')
  await soon.passes(async () => expect(await merges()).toHaveLength(2))
  expect(await storedWebDistinctId(analytics.storage, 'ada')).toBe('visitor-2')
  expect(await storedWebDistinctId(analytics.storage, 'bob')).toBeUndefined()
})

it('never links one account to another', async () => {
  await analytics.launch()
  identify('ada-lovelace')
  reset()
  setWebDistinctId('ada-lovelace')
  identify('bob-the-builder')
  reset()

  // Leaves a pending id that ada has claimed. When bob signs in, the owner differs, so the id is
  // forgotten instead of sent.
  await analytics.storage.set('jarn_web_distinct_id', 'visitor-1')
  await analytics.storage.set('jarn_web_distinct_id_owner', 'ada-lovelace')
  await analytics.launch()
  identify('bob-the-builder')
  expect(await merges()).toEqual([])
  expect(await analytics.storage.has('jarn_web_distinct_id')).toBe(false)
})

it('attributes all events to the first campaign', async () => {
  expect(
    pickAdAttribution({ utm_source: 'poster', gclid: 'x'.repeat(300), ph_did: 'visitor-1', utm_term: '' }),
  ).toEqual({
    utm_source: 'poster',
  })
  await analytics.launch()
  // A visitor id alone does not count as the first campaign, so poster still does. The later radio
  // call adds nothing, not even the utm_medium that poster lacked.
  setAttribution({ ph_did: 'visitor-1' })
  setAttribution({ utm_source: 'poster', utm_campaign: 'summer sale' })
  setAttribution({ utm_source: 'radio', utm_medium: 'audio' })
  await analytics.launch()
  identify('ada')
  track('task_started')
  const [task] = await analytics.received('task_started')
  expect(task?.properties).toMatchObject({ utm_source: 'poster', utm_campaign: 'summer sale' })
  expect(task?.properties).not.toHaveProperty('utm_medium')
  const [identified] = await analytics.received('$identify')
  expect(identified?.properties.$set_once).toMatchObject({ utm_source: 'poster' })
})
