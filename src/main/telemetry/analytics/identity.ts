/*
 * Links events to an account on sign-in and cuts that link on sign-out. The client holds the
 * shared state: the current user, the account that owns the install's anonymous id, and the
 * properties deferred while nobody was signed in. A sign-in first rotates the identity if another
 * account owns it, then sends the deferred and new properties together. A typed name is stored
 * separately, so it can wait for a later sign-in.
 */
import { randomUUID } from 'node:crypto'
import type { EventProperties } from '../../../shared/analytics/events.ts'
import { type AnalyticsClient, currentClient, onceConfigured, remember, withAnalytics } from './client.ts'
import { engage } from './person.ts'
import { profileProps } from './properties.ts'
import { anonymousDistinctId, track } from './track.ts'
import { mergeWebDistinctId } from './web-visitor.ts'

const KNOWN_USERS_MAX = 20
const NEW_ACCOUNT_WINDOW_MS = 10 * 60_000
/**
 * Below STRING_MAX, so `profileProps` does not drop a cleaned name for its length.
 */
const NAME_MAX = 80

/** The user's profile from a sign-in. */
interface SignInProfile {
  email?: string
  /** The full name, as the sign-in's provider has it. */
  name?: string
  firstName?: string
  createdAt?: string
  /** Absent when the user was signed in already. */
  signInMethod?: string
  isTeam?: boolean
}

/**
 * Turns each run of control, format and space characters into one space, so '  Ada\n Lovelace '
 * becomes 'Ada Lovelace'. Anything but a string gives ''.
 */
function cleanName(raw: unknown): string {
  if (typeof raw !== 'string') return ''
  return raw
    .replace(/[\p{Cc}\p{Cf}\s]+/gu, ' ')
    .trim()
    .slice(0, NAME_MAX)
}

/** The properties that have a value. */
const known = (properties: EventProperties): EventProperties =>
  Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined && value !== ''))

/** Resets to a new anonymous identity. */
function rotate(client: AnalyticsClient): void {
  // With no last values, `setChangedProps` sends everything again for the next account.
  client.lastProfile = {}
  client.userId = null
  client.ssoName = false
  remember(client, {
    deviceId: randomUUID(),
    identityOwner: null,
    deferred: { set: {}, setOnce: {} },
  })
}

/**
 * A missing or unreadable date gives NaN, which fails both comparisons, and a date in the future
 * gives a negative age; neither counts as new.
 */
function isNewAccount(createdAt: string | undefined): boolean {
  const ageMs = Date.now() - Date.parse(createdAt ?? '')
  return ageMs >= 0 && ageMs < NEW_ACCOUNT_WINDOW_MS
}

/** Attributes all later events to the account, and merges the install's anonymous history into it. */
export function identify(userId: string, profile: SignInProfile = {}): void {
  if (userId) onceConfigured(() => withAnalytics((client) => identifyNow(client, userId, profile)))
}

function identifyNow(client: AnalyticsClient, userId: string, profile: SignInProfile): void {
  const previous = client.userId
  // After a restart `userId` may be null while the stored owner still names the last account.
  const owner = previous ?? client.identityOwner
  // Must come before the anonymous id and the deferred properties are read, or those of the
  // previous account would go to this one.
  if (owner !== null && owner !== userId) rotate(client)
  const anonymousId = anonymousDistinctId(client)
  const { deferred, knownUserIds } = client

  client.userId = userId
  if (userId !== previous) client.lastProfile = {}
  // `deferred` above still holds the values for this call; emptying the stored copy keeps them
  // from being sent twice.
  remember(client, { identityOwner: userId, deferred: { set: {}, setOnce: {} } })
  if (!knownUserIds.includes(userId))
    remember(client, { knownUserIds: [...knownUserIds, userId].slice(-KNOWN_USERS_MAX) })

  const now = new Date().toISOString()
  const { signInMethod, isTeam } = profile
  const fullName = cleanName(profile.name)
  client.ssoName = fullName !== ''
  // Later entries win: the super properties replace deferred values, and the profile's known
  // values replace both.
  const set = {
    ...deferred.set,
    ...client.superProps,
    last_seen: now,
    surface: 'desktop',
    ...known({
      $email: profile.email,
      $name: fullName || client.profileName,
      $first_name: client.profileName || cleanName(profile.firstName),
      is_team: isTeam,
      last_sign_in_method: signInMethod,
    }),
  }
  // Noted as sent, so `setChangedProps` does not repeat it.
  if (isTeam !== undefined) client.lastProfile.is_team = isTeam

  // Without a sign-in method the user was signed in already, so even a new account is no sign-up.
  // 'google' with an account made a minute ago is one, with 'google' as its method.
  const isSignUp =
    signInMethod !== undefined && (signInMethod === 'signup' || isNewAccount(profile.createdAt))
  const signUpMethod = signInMethod === 'signup' ? 'password' : signInMethod
  // Deferred values come after `now`, so an earlier `desktop_first_seen` from the anonymous time
  // is kept.
  const setOnce = {
    first_seen: now,
    desktop_first_seen: now,
    first_app_version: client.superProps.app_version,
    ...deferred.setOnce,
    ...known({ $created: profile.createdAt, first_sign_in_method: signInMethod }),
    ...(isSignUp && { signup_method: signUpMethod, signup_surface: 'desktop' }),
  }

  // Within a run the account is merged already, so only its profile is updated. After a restart
  // `previous` is null and `$identify` is sent again.
  if (userId === previous) {
    engage('$set', set)
    engage('$set_once', setOnce)
  } else
    client.delivery.queue({
      event: '$identify',
      properties: {
        ...client.superProps,
        distinct_id: userId,
        $anon_distinct_id: anonymousId,
        $is_identified: true,
        $set: profileProps(set),
        $set_once: profileProps(setOnce),
      },
    })
  // Passes the owner from before this call, as the client's own field already names the new user.
  void mergeWebDistinctId(client, owner)
  if (isSignUp) track('signed_up', { method: signUpMethod })
}

/** Forgets the account, so that later events are not attributed to it. */
export function reset(): void {
  onceConfigured(() => {
    const configured = currentClient()
    if (!configured?.on) {
      if (configured) remember(configured, { profileName: '' })
      return
    }
    withAnalytics((client) => {
      // An anonymous install keeps its id; rotating here would split its history at every reset.
      if (client.userId === null && client.identityOwner === null) return
      rotate(client)
      remember(client, { profileName: '' })
    })
  })
}

/** Sets the name that the user typed. */
export function setProfileName(raw: string): void {
  const profileName = cleanName(raw)
  if (profileName === '') return
  onceConfigured(() => {
    const configured = currentClient()
    // Stored for when analytics is turned on.
    if (configured && !configured.on) remember(configured, { profileName })
    withAnalytics((client) => {
      remember(client, { profileName })
      // While nobody is signed in the name is only stored; `identifyNow` sends it later.
      if (client.userId === null) return
      engage('$set', { $first_name: profileName, ...(!client.ssoName && { $name: profileName }) })
    })
  })
}
