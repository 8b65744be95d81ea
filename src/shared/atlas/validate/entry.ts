/*
 * Turns an unknown value into a checked atlas entry, or into the reason and path of the first
 * field that fails. The helpers return a clean part or throw through fail(), and parsed() in
 * parseAtlasEntry turns that throw into a result, so one bad field refuses the whole entry. The
 * kind is read before the invoke part, because it decides which invoke field is needed and how its
 * text is checked. Unknown keys are dropped, except in the source, which keeps a limited number of
 * extra texts.
 */
import { definedFields } from '../../util/present.ts'
import { ATLAS_CAPS } from '../caps.ts'
import {
  ATLAS_KINDS,
  ATLAS_SIDE_EFFECTS,
  ATLAS_SOURCE_TYPES,
  ATLAS_SURFACES,
  type AtlasEntry,
  type AtlasInvoke,
  type AtlasKind,
  type AtlasParam,
  type AtlasSource,
  type AtlasStep,
} from '../document.ts'
import {
  boolean,
  bundleId,
  fail,
  httpsOrigin,
  httpsUrl,
  invokeUrl,
  isoDate,
  list,
  matching,
  object,
  oneOfSet,
  optionalText,
  type Parsed,
  parsed,
  roleAndLabel,
  text,
  textList,
  version,
  whenGiven,
} from './rules.ts'

/**
 * The invoke field that a kind cannot do without. The Record type makes the compiler ask for a
 * line here when a kind is added.
 */
const NEEDED: Record<AtlasKind, keyof AtlasInvoke> = {
  cli: 'command',
  applescript: 'command',
  appintent: 'command',
  deeplink: 'url',
  webroute: 'url',
  menu: 'menuPath',
  shortcut: 'keys',
  learnedPath: 'steps',
}

/**
 * One character and up to 39 more, in step with the cap of 40 in parseParams.
 */
const PARAM_NAME = /^[A-Za-z_][A-Za-z0-9_]{0,39}$/
/**
 * Has no leading underscore, so a key such as __proto__ never reaches the assignment in
 * parseSource.
 */
const EXTRA_KEY = /^[A-Za-z][A-Za-z0-9_]{0,39}$/
const IDENTIFIER = /^[A-Za-z0-9_.:-]{1,200}$/

function parseApp(value: unknown): AtlasEntry['app'] {
  const app = object(value, 'app')
  return definedFields<AtlasEntry['app']>({
    bundleId: bundleId(app.bundleId, 'app.bundleId'),
    version: version(app.version, 'app.version'),
    surface: oneOfSet(ATLAS_SURFACES, app.surface, 'app.surface'),
    origin: whenGiven(app.origin, 'app.origin', httpsOrigin),
  })
}

function parseIdentifier(value: unknown, at: string): string {
  const identifier = text(value, ATLAS_CAPS.label, at)
  return IDENTIFIER.test(identifier) ? identifier : fail('bad_identifier', at)
}

/**
 * Null and absent differ here: a null identifier or path is refused, while a null landedCheck is
 * kept as null and an absent one stays absent.
 */
function parseStep(value: unknown, at: string): AtlasStep {
  const { identifier, path, landedCheck } = object(value, at)
  const pathCaps = { count: ATLAS_CAPS.stepPathDepth, length: ATLAS_CAPS.label }
  return {
    ...roleAndLabel(value, at),
    ...(identifier !== undefined && { identifier: parseIdentifier(identifier, `${at}.identifier`) }),
    ...(path !== undefined && { path: textList(path, pathCaps, `${at}.path`) }),
    ...(landedCheck !== undefined && {
      landedCheck: landedCheck === null ? null : roleAndLabel(landedCheck, `${at}.landedCheck`),
    }),
  }
}

/**
 * Checks every known field that is given, even one that the kind does not use: a deeplink with
 * keys: 7 fails with not_string.
 */
function parseInvoke(value: unknown, kind: AtlasKind): AtlasInvoke {
  const { url, keys, menuPath, command, steps } = object(value, 'invoke')
  const menuCaps = { count: ATLAS_CAPS.menuDepth, length: ATLAS_CAPS.menuItem, least: 1 }
  // Only undefined counts as absent, unlike in whenGiven, so a null field reaches its rule and is
  // refused.
  const given = <Value>(field: unknown, parse: () => Value) => (field === undefined ? undefined : parse())
  const invoke = definedFields<AtlasInvoke>({
    url: given(url, () => invokeUrl(url, 'invoke.url')),
    keys: given(keys, () => text(keys, ATLAS_CAPS.keys, 'invoke.keys')),
    menuPath: given(menuPath, () => textList(menuPath, menuCaps, 'invoke.menuPath')),
    command: given(command, () =>
      text(command, ATLAS_CAPS.command, 'invoke.command', { multiline: kind === 'applescript' }),
    ),
    steps: given(steps, () =>
      list(steps, ATLAS_CAPS.steps, 'invoke.steps').map((step, index) =>
        parseStep(step, `invoke.steps[${index}]`),
      ),
    ),
  })
  // The length works for texts and lists alike. Empty steps pass list() and are caught here as
  // missing; an empty menuPath has already failed as too_few.
  if (!invoke[NEEDED[kind]]?.length) fail('missing', `invoke.${NEEDED[kind]}`)
  const address = invoke.url ?? ''
  if (kind === 'deeplink' && /^(?:\/|https?:)/i.test(address)) fail('deeplink_needs_app_scheme', 'invoke.url')
  if (kind === 'webroute' && !/^(?:\/|https:)/i.test(address)) fail('webroute_needs_https', 'invoke.url')
  return invoke
}

function parseParams(value: unknown): AtlasParam[] {
  if (value === undefined) return []
  return list(value, ATLAS_CAPS.params, 'params').map((row, index) => {
    const at = `params[${index}]`
    const { name, required, notes } = object(row, at)
    return definedFields<AtlasParam>({
      name: matching(name, { cap: 40, pattern: PARAM_NAME, reason: 'bad_param_name' }, `${at}.name`),
      required: boolean(required, `${at}.required`),
      notes: optionalText(notes, ATLAS_CAPS.paramNotes, `${at}.notes`),
    })
  })
}

function parseSource(value: unknown): AtlasSource {
  const { type, url, fetchedAt, ...rest } = object(value, 'source')
  const source: AtlasSource = { type: oneOfSet(ATLAS_SOURCE_TYPES, type, 'source.type') }
  const isDocs = source.type === 'docs'
  let extras = 0
  for (const [key, extra] of Object.entries(rest)) {
    // Unfit keys and values that are no text are skipped, but a text that breaks a rule, such as
    // one with markup, still fails the entry.
    if (!EXTRA_KEY.test(key) || typeof extra !== 'string') continue
    const kept = optionalText(extra, ATLAS_CAPS.sourceValue, `source.${key}`)
    if (!kept) continue
    // Counts only what is kept, and before storing it: exactly sourceExtras details pass and the
    // next one fails.
    if (++extras > ATLAS_CAPS.sourceExtras) fail('too_many', 'source')
    source[key] = kept
  }
  return definedFields<AtlasSource>({
    ...source,
    url: isDocs ? httpsUrl(url, 'source.url') : whenGiven(url, 'source.url', httpsUrl),
    fetchedAt: isDocs
      ? isoDate(fetchedAt, 'source.fetchedAt')
      : whenGiven(fetchedAt, 'source.fetchedAt', isoDate),
  })
}

export const parseAtlasEntry = (value: unknown): Parsed<AtlasEntry> =>
  parsed(() => {
    const row = object(value, '')
    const kind = oneOfSet(ATLAS_KINDS, row.kind, 'kind')
    const verified = boolean(row.verified, 'verified')
    // Fields are checked in the order written, after kind and verified, which settles the failure
    // that is reported when several are bad.
    return definedFields<AtlasEntry>({
      app: parseApp(row.app),
      kind,
      goal: textList(row.goal, { count: ATLAS_CAPS.goals, length: ATLAS_CAPS.goal, least: 1 }, 'goal'),
      invoke: parseInvoke(row.invoke, kind),
      params: parseParams(row.params),
      sideEffect: oneOfSet(ATLAS_SIDE_EFFECTS, row.sideEffect, 'sideEffect'),
      landedCheck: (row.landedCheck ?? null) === null ? null : roleAndLabel(row.landedCheck, 'landedCheck'),
      verified,
      source: parseSource(row.source),
      verifiedAt: whenGiven(row.verifiedAt, 'verifiedAt', isoDate),
      verifiedVersion: whenGiven(row.verifiedVersion, 'verifiedVersion', version),
    })
  })
