/*
 * Plays sign-ins, sign-outs, profile updates and permission checks against a test analytics setup
 * and compares the events it receives with what is expected. A test launches, makes its calls and
 * then awaits `received`, which can also return events from earlier launches of the same test. A
 * second launch stands for the next run: stored state carries over. Launching with an empty string
 * turns analytics off.
 */
import { expect, it, vi } from 'vitest'
import { analyticsForTests } from '../../reporting/analytics/analytics.testing.ts'
import { identify, reset, setProfileName } from './identity.ts'
import { setPermissionsProfile } from './permissions-profile.ts'
import { incrementUserProp, setChangedProps, setUserProps, setUserPropsOnce } from './person.ts'
import { analyticsDistinctId, track } from './track.ts'

const analytics = analyticsForTests()

it('merges the anonymous history into the account once in each run', async () => {
  await analytics.launch()
  const anonymous = analyticsDistinctId()
  // Nobody is signed in yet, so these updates are deferred. For `$set` the latest value wins
  // ('energetic'), for `$set_once` the first one ('school').
  setUserProps({ voice_style: 'chill' })
  setUserProps({ voice_style: 'energetic' })
  setUserPropsOnce({ use_case: 'school', desktop_first_seen: '2026-01-01' })
  setUserPropsOnce({ use_case: 'work' })
  // Cleaned to 'Ada Lovelace'. The profile below has no full name, so the typed name fills
  // `$name`, and it also wins over 'Augusta' for `$first_name`.
  setProfileName('  Ada\n Lovelace ')
  identify('ada', {
    email: 'ada@example.com',
    firstName: 'Augusta',
    createdAt: new Date(Date.now() - 60_000).toISOString(),
    signInMethod: 'signup',
    isTeam: false,
  })
  // The same user in the same run gets no second `$identify`. The 2020 date is outside the
  // ten-minute window, so this is not a sign-up either.
  identify('ada', { signInMethod: 'google', createdAt: '2020-01-01T00:00:00.000Z' })
  track('task_started')

  const events = await analytics.received()
  // Both updates of the second `identify` travel as `$set` events; the fourth one carries
  // `$set_once` in its properties.
  expect(events.map(({ event }) => event)).toEqual(['$identify', 'signed_up', '$set', '$set', 'task_started'])
  const [identified, signedUp, set, setOnce, task] = events.map(({ properties }) => properties)
  expect(identified).toMatchObject({
    distinct_id: 'ada',
    $anon_distinct_id: anonymous,
    $is_identified: true,
    $set: {
      voice_style: 'energetic',
      app_version: '1.2.3',
      surface: 'desktop',
      $email: 'ada@example.com',
      $name: 'Ada Lovelace',
      $first_name: 'Ada Lovelace',
      is_team: false,
      last_sign_in_method: 'signup',
    },
    $set_once: {
      use_case: 'school',
      first_seen: expect.any(String),
      desktop_first_seen: expect.stringMatching(/^20/),
      first_app_version: '1.2.3',
      first_sign_in_method: 'signup',
      signup_method: 'password',
      signup_surface: 'desktop',
    },
  })
  expect(signedUp).toMatchObject({ method: 'password' })
  expect(set).toMatchObject({ distinct_id: 'ada', $set: { last_sign_in_method: 'google' } })
  expect(setOnce).toMatchObject({ $set_once: { $created: '2020-01-01T00:00:00.000Z' } })
  expect(task).toMatchObject({ distinct_id: 'ada', $is_identified: true })
  expect(task).not.toHaveProperty('$process_person_profile')
})

it('keeps accounts apart, also across runs', async () => {
  await analytics.launch()
  const first = analyticsDistinctId()
  reset()
  // Without an account there is nothing to forget, so the anonymous id stays.
  expect(analyticsDistinctId()).toBe(first)
  identify('ada')
  await analytics.received()

  await analytics.launch()
  expect(analyticsDistinctId()).toBe('ada')
  // The stored owner is still ada, so bob gets a new device id first. Otherwise ada's anonymous
  // history would be merged into bob's account.
  identify('bob')
  reset()
  const fresh = analyticsDistinctId()
  // The reset cleared the owner, so this sign-in does not rotate again and merges exactly the id
  // that was read as `fresh`.
  identify('ada')
  const identified = await analytics.received('$identify')
  const anonymous = identified.map(({ properties }) => properties.$anon_distinct_id)
  expect(identified.map(({ properties }) => properties.distinct_id)).toEqual(['ada', 'bob', 'ada'])
  expect(anonymous).toEqual([first, expect.stringMatching(/^\$device:/), fresh])
  // No anonymous id is used for two sign-ins.
  expect(new Set(anonymous).size).toBe(3)
})

it('counts by events, and sends only changed profile properties', async () => {
  await analytics.launch()
  identify('ada')
  incrementUserProp('tasks_run')
  setChangedProps({ theme: 'dark', size: 2 })
  setChangedProps({ theme: 'dark', size: 3 })
  // Equal to the values last sent, so nothing goes out.
  setChangedProps({ theme: 'dark', size: 3 })
  const sets = await analytics.received('$set')
  expect(sets.map(({ properties }) => properties.$set)).toEqual([{ theme: 'dark', size: 2 }, { size: 3 }])
  const [counter] = await analytics.received('profile_counter_incremented')
  expect(counter?.properties).toMatchObject({ counter: 'tasks_run', increment: 1 })
})

it('tracks permissions that are granted while Jarn runs', async () => {
  const grants = { mic: true, screen: false, ax: false, input: false }
  await analytics.launch()
  identify('ada')
  // A first check only sets the baseline: the microphone is on already, but no grant is reported
  // for it.
  setPermissionsProfile(grants)
  await analytics.received()
  await analytics.launch()
  identify('ada')
  setPermissionsProfile({ ...grants, screen: true })
  // Turning the microphone off tracks no event, but it is remembered, so the next check counts as
  // a new grant.
  setPermissionsProfile({ mic: false, screen: true, ax: true, input: true })
  setPermissionsProfile({ mic: true, screen: true, ax: true, input: true })
  const granted = await analytics.received('permission_granted')
  expect(granted.map(({ properties }) => properties.permission)).toEqual([
    'screen_recording',
    'accessibility',
    'input_monitoring',
    'microphone',
  ])
  const sets = await analytics.received('$set')
  // Only the microphone changed in the last check, which moves the summary from 3 of 4 ('partial')
  // to 'all'.
  expect(sets.at(-1)?.properties.$set).toEqual({ permission_mic: true, permissions_granted: 'all' })
})

it('stores a typed name while analytics is off', async () => {
  await analytics.launch('')
  track('task_started')
  setProfileName('Ada')
  await analytics.launch()
  identify('ada', { name: 'Ada Lovelace' })
  // The sign-in supplied a full name, so a typed name now changes `$first_name` alone.
  setProfileName('Countess')
  const [identified] = await analytics.received('$identify')
  expect(identified?.properties.$set).toMatchObject({ $name: 'Ada Lovelace', $first_name: 'Ada' })
  const [renamed] = await analytics.received('$set')
  expect(renamed?.properties.$set).toEqual({ $first_name: 'Countess' })
  await analytics.launch('')
  // Even with analytics off, a reset has to remove the typed name, or the next account would get
  // it.
  reset()
  expect(await analytics.storage.has('jarn_profile_name')).toBe(false)
})

it('continues when nothing can be stored', async () => {
  const refuse = () => Promise.reject(new Error('EIO'))
  // With every storage call failing, the identity has to live in the client's memory for both
  // sign-ins to be sent.
  for (const operation of ['get', 'set', 'remove'] as const)
    vi.spyOn(analytics.storage, operation).mockImplementation(refuse)
  await analytics.launch()
  identify('ada')
  reset()
  identify('bob')
  expect(await analytics.received('$identify')).toHaveLength(2)
})
