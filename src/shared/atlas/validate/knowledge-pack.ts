/*
 * Checks a knowledge pack with different strictness for its parts. A bad app or source refuses the
 * whole pack, while a bad command surface, command, control or input is silently left out. Topics
 * lie between: bad ones are dropped, but a pack with no other reference needs at least one good
 * topic. The reference parts are therefore parsed first, and whether any survived is handed to
 * parseTopics.
 */
import { definedFields } from '../../util/present.ts'
import { ATLAS_CAPS } from '../caps.ts'
import {
  ATLAS_TOPIC_KINDS,
  type AtlasCommand,
  type AtlasCommandSurface,
  type AtlasControl,
  type AtlasInput,
  type AtlasKnowledgePack,
  type AtlasTopic,
  SURFACE_KINDS,
} from '../document.ts'
import {
  bundleId,
  fail,
  goodRows,
  httpsOrigin,
  httpsUrl,
  isoDate,
  list,
  matching,
  object,
  oneOfSet,
  optionalText,
  optionalTextList,
  type Parsed,
  parsed,
  text,
  textList,
  version,
  whenGiven,
} from './rules.ts'

/**
 * Sets no length, which is left to the toolId cap in both users of the pattern.
 */
const TOOL_ID = /^[a-z0-9][a-z0-9-]*$/
const TOPIC_ID = /^[A-Za-z0-9][A-Za-z0-9._-]*$/

/**
 * Does not trim, unlike toolId: " painter" is refused here, while toolId accepts it and returns
 * "painter".
 */
export const isToolId = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= ATLAS_CAPS.toolId && TOOL_ID.test(value)

function toolId(value: unknown, at: string): string {
  const id = text(value, ATLAS_CAPS.toolId, at)
  return TOOL_ID.test(id) ? id : fail('bad_tool_id', at)
}

/**
 * A version alone does not identify an app, so one of the three ids must be there. Null and empty
 * ids count as absent, but a malformed one fails the pack even beside a good one. When all are
 * absent the failure names app.bundleId, though any of the three would do.
 */
function parseApp(value: unknown): AtlasKnowledgePack['app'] {
  const given = object(value, 'app')
  const app = definedFields<AtlasKnowledgePack['app']>({
    bundleId: whenGiven(given.bundleId, 'app.bundleId', bundleId),
    origin: whenGiven(given.origin, 'app.origin', httpsOrigin),
    version: whenGiven(given.version, 'app.version', version),
    toolId: whenGiven(given.toolId, 'app.toolId', toolId),
  })
  return app.bundleId || app.origin || app.toolId ? app : fail('missing', 'app.bundleId')
}

function parseTopic(value: unknown, at: string): AtlasTopic {
  const topic = object(value, at)
  const id = { cap: ATLAS_CAPS.topicId, pattern: TOPIC_ID, reason: 'bad_topic_id' }
  // Without a `least`, absent steps or labels become an empty list; null is still refused.
  const steps = { count: ATLAS_CAPS.topicSteps, length: ATLAS_CAPS.topicStep }
  const labels = { count: ATLAS_CAPS.uiLabels, length: ATLAS_CAPS.label }
  // An unknown kind becomes undefined through find(), where oneOfSet would reject the topic for
  // it.
  return definedFields<AtlasTopic>({
    id: matching(topic.id, id, `${at}.id`),
    title: text(topic.title, ATLAS_CAPS.topicTitle, `${at}.title`),
    summary: text(topic.summary, ATLAS_CAPS.topicSummary, `${at}.summary`),
    steps: textList(topic.steps, steps, `${at}.steps`),
    uiLabels: textList(topic.uiLabels, labels, `${at}.uiLabels`),
    sourceUrl: httpsUrl(topic.sourceUrl, `${at}.sourceUrl`),
    fetchedAt: isoDate(topic.fetchedAt, `${at}.fetchedAt`),
    kind: ATLAS_TOPIC_KINDS.find((kind) => kind === topic.kind),
  })
}

/**
 * Throws like the other parsers, but its caller turns a failure into an absent surface. Kind and
 * focus.how are required, so a surface lacking either is lost whole.
 */
function parseCommandSurface(value: unknown): AtlasCommandSurface {
  const { kind, focus, grammar, readback, cancel } = object(value, 'commandSurface')
  const { how, keys } = object(focus, 'commandSurface.focus')
  const lines = { count: ATLAS_CAPS.grammarLines, length: ATLAS_CAPS.grammarLine }
  return definedFields<AtlasCommandSurface>({
    kind: oneOfSet(SURFACE_KINDS, kind, 'commandSurface.kind'),
    focus: definedFields({
      how: text(how, ATLAS_CAPS.surfaceHow, 'commandSurface.focus.how'),
      keys: optionalText(keys, ATLAS_CAPS.keys, 'commandSurface.focus.keys'),
    }),
    grammar: textList(grammar, lines, 'commandSurface.grammar'),
    readback: optionalText(readback, ATLAS_CAPS.surfaceReadback, 'commandSurface.readback'),
    cancel: optionalText(cancel, ATLAS_CAPS.surfaceCancel, 'commandSurface.cancel'),
  })
}

/**
 * Paths are relative to the row, because goodRows discards the reason and path of a dropped row.
 * Optional fields forgive only absent or empty values: an alias with markup costs the whole
 * command.
 */
function parseCommand(value: unknown): AtlasCommand {
  const row = object(value, '')
  const options = { count: ATLAS_CAPS.commandOptions, length: ATLAS_CAPS.commandOption }
  const aliases = { count: ATLAS_CAPS.commandAliases, length: ATLAS_CAPS.commandAlias }
  const menu = { count: ATLAS_CAPS.commandMenuDepth, length: ATLAS_CAPS.commandMenuItem }
  return definedFields<AtlasCommand>({
    name: text(row.name, ATLAS_CAPS.commandName, 'name'),
    summary: text(row.summary, ATLAS_CAPS.commandSummary, 'summary'),
    sourceUrl: httpsUrl(row.sourceUrl, 'sourceUrl'),
    syntax: optionalText(row.syntax, ATLAS_CAPS.commandSyntax, 'syntax', { multiline: true }),
    options: optionalTextList(row.options, options, 'options'),
    aliases: optionalTextList(row.aliases, aliases, 'aliases'),
    menuPath: optionalTextList(row.menuPath, menu, 'menuPath'),
    keys: optionalText(row.keys, ATLAS_CAPS.keys, 'keys'),
  })
}

/**
 * A control without its source address is dropped, however good the rest is.
 */
function parseControl(value: unknown): AtlasControl {
  const row = object(value, '')
  return definedFields<AtlasControl>({
    label: text(row.label, ATLAS_CAPS.controlLabel, 'label'),
    where: text(row.where, ATLAS_CAPS.controlWhere, 'where'),
    sourceUrl: httpsUrl(row.sourceUrl, 'sourceUrl'),
    looks: optionalText(row.looks, ATLAS_CAPS.controlLooks, 'looks'),
    command: optionalText(row.command, ATLAS_CAPS.controlCommand, 'command'),
  })
}

/**
 * Only context may be missing; the other three fields decide whether the row is kept.
 */
function parseInput(value: unknown): AtlasInput {
  const row = object(value, '')
  return definedFields<AtlasInput>({
    input: text(row.input, ATLAS_CAPS.inputName, 'input'),
    does: text(row.does, ATLAS_CAPS.inputDoes, 'does'),
    sourceUrl: httpsUrl(row.sourceUrl, 'sourceUrl'),
    context: optionalText(row.context, ATLAS_CAPS.inputContext, 'context'),
  })
}

/** Keeps the valid topics. A pack that has nothing else fails with the reason of its first bad topic. */
function parseTopics(value: unknown, hasReference: boolean): AtlasTopic[] {
  // An empty list fails as too_few only when there is no reference. Too many topics refuse the
  // pack in either case, whereas goodRows merely cuts its list at the cap. Each topic has its own
  // parsed(), so one failure does not end the others.
  const results = list(value, ATLAS_CAPS.topics, 'topics', hasReference ? 0 : 1).map((topic, index) =>
    parsed(() => parseTopic(topic, `topics[${index}]`)),
  )
  const topics = results.flatMap((result) => (result.ok ? [result.value] : []))
  const failed = results.find((result) => !result.ok)
  // For topics [{ id: '?' }, {}] this reports bad_topic_id at topics[0].id, which says more than
  // an empty result would.
  if (topics.length === 0 && failed && !hasReference) fail(failed.reason, failed.at)
  return topics
}

export const parseAtlasKnowledgePack = (value: unknown): Parsed<AtlasKnowledgePack> =>
  parsed(() => {
    const row = object(value, '')
    const app = parseApp(row.app)
    // The inner parsed() keeps a rejected surface from ending the pack.
    const surface = parsed(() => parseCommandSurface(row.commandSurface))
    // Fields that are undefined must be left out here, because the keys are counted below. A
    // leftover key would let a pack with neither topics nor reference pass.
    const reference = definedFields({
      commandSurface: surface.ok ? surface.value : undefined,
      commands: goodRows(row.commands, ATLAS_CAPS.commands, parseCommand),
      controls: goodRows(row.controls, ATLAS_CAPS.controls, parseControl),
      inputs: goodRows(row.inputs, ATLAS_CAPS.inputs, parseInput),
    })
    return {
      app,
      topics: parseTopics(row.topics, Object.keys(reference).length > 0),
      source: oneOfSet(['docs', 'onTheFly'] as const, row.source, 'source'),
      ...reference,
    }
  })
