// Debugging tools that show what the models would do for an ask. They never act.

import { nowLine } from '../../../shared/asks/now-line.ts'
import { axViewOf, renderAxView } from '../../../shared/desktop/accessibility-view.ts'
import { CAP_AX_CHAIN, CAP_FINISH_CHECK, CAP_SERVER_CLEARS } from '../../../shared/ipc/backend.ts'
import { asObject, type JsonObject, textOr } from '../../../shared/util/json.ts'
import type { createAnswerCall } from '../../shared/ask-routing/answer-call.ts'
import { createFrameCaptioner, screenContextBlock, seedFrontAppLine } from './screen-texts.ts'
import type { ComputerTurnBridge } from './turn-bridge.ts'

const ASK_MAX = 500
const APP_MAX = 120
const TURN_TIMEOUT_MS = 60_000

const GUIDANCE = 'Propose the next action for this ask. Prefer an element from the list to a pixel position.'
const WINDOWS_KNOWLEDGE =
  'This computer runs Windows. Shortcuts use Ctrl in place of Command, menus belong to each window, and the Windows key opens Start, where typing a name finds an app.'

/**
 * The outer group makes both anchors hold for all the alternatives, so the whole name must match:
 * left_click_drag passes by the optional suffix, my_left_click does not.
 */
const COMPUTER_ACTION_RE =
  /^(?:(?:left|right|middle|double|triple)_click(?:_drag)?|left_mouse_(?:down|up)|mouse_move|type|key|hold_key|scroll|wait|screenshot|zoom|cursor_position)$/
/**
 * These fields are copied unconverted, and only when the input has them. `coordinate` and `path`
 * are handled apart because their entries are converted.
 */
const COPIED_INPUTS = ['index', 'label', 'role', 'text', 'query', 'target', 'app'] as const

interface AnswerDryDeps extends Pick<ReturnType<typeof createAnswerCall>, 'callAnswerEdge'> {
  now(): number
  knowledge(about: {
    ask: string
    frontApp: string
  }): Promise<{ block: string; topicIds: string[]; sources: unknown[] }>
}

/**
 * The knowledge lookup has to finish first, because its block goes out with the ask as project
 * context. Nothing is caught here, so a rejection from either dependency reaches the caller.
 */
export async function answerDry(
  input: { ask: string; edgeFn?: string; frontApp?: string },
  deps: AnswerDryDeps,
) {
  const ask = input.ask.slice(0, ASK_MAX)
  const edgeFn = input.edgeFn === 'desktop-answer-next' ? input.edgeFn : 'desktop-answer'
  const base = { acted: false, ask, edgeFn }
  // An empty ask ends here, before the lookup and the answer call, with empty fields and no time
  // spent.
  if (!ask)
    return {
      ...base,
      ok: false,
      block: '',
      topicIds: [],
      sources: [],
      title: '',
      answer: '',
      say: '',
      sections: [],
      ms: 0,
    }

  const startedAt = deps.now()
  const knowledge = await deps.knowledge({ ask, frontApp: input.frontApp?.slice(0, APP_MAX) ?? '' })
  const { success, ...answer } = await deps.callAnswerEdge({
    ask,
    surface: 'desktop',
    projectContext: knowledge.block || undefined,
    attachments: '',
    keepAttachedTray: true,
  })
  // `success` is taken out of the answer and returned as `ok`. The answer is spread after the
  // knowledge, so it wins where both have a field of the same name.
  return { ...base, ok: success, ...knowledge, ...answer, ms: deps.now() - startedAt }
}

interface ClickDryInput {
  ask: string
  app: { name: string; bundleId?: string }
  /** `data` is a base64 JPEG. */
  frame: { data: string; width: number; height: number }
  elements?: { index: number; tag: string; label: string; enabled?: boolean }[]
}

const textBlock = (text: string) => ({ type: 'text', text })

/**
 * Builds the content of the one user message; the order of the blocks is the order the model reads
 * them in. JSON.stringify keeps quotes and line breaks of the ask inside one quoted string. The
 * captioner is made anew for this message, so the caption says "first frame".
 */
function buildClickDryMessage(
  { ask, app, frame, elements }: ClickDryInput,
  docsBlock: string,
  { now, platform }: Pick<ClickDryDeps, 'now' | 'platform'>,
): JsonObject[] {
  // With a single display, screenContextBlock leaves out the display list. The entry still matters
  // when there are no elements, because its frontmostApp is then named in the text that replaces
  // them.
  const display = { id: 1, bounds: frame, active: true, frontmostApp: app.name }
  return [
    ...(platform === 'win32' ? [textBlock(WINDOWS_KNOWLEDGE)] : []),
    textBlock(`The user asks: ${JSON.stringify(ask)}\n\n${seedFrontAppLine(app.name)}${GUIDANCE}`),
    textBlock(screenContextBlock({ axText: renderAxView(axViewOf(elements)), displays: [display] })),
    textBlock(createFrameCaptioner(now).caption({ app: app.name })),
    { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: frame.data } },
    textBlock(`${nowLine()} (the user's local date and time)`),
    ...(docsBlock ? [textBlock(docsBlock)] : []),
  ]
}

/**
 * Content that is not an array counts as empty, so a failed reply without content gives no blocks
 * instead of an exception.
 */
const blocksOf = (content: unknown, type: string): JsonObject[] =>
  (Array.isArray(content) ? content : []).flatMap((block) => (asObject(block)?.type === type ? [block] : []))

/**
 * Describes what the model asked for, without running it. A name that matches COMPUTER_ACTION_RE
 * becomes an action of the computer tool, so left_click gives tool "computer" with action
 * "left_click". Another name stays the tool, and its action is read from the input. A coordinate
 * that is not a pair is left out.
 */
function proposedToolUses(content: unknown): JsonObject[] {
  return blocksOf(content, 'tool_use').map((block) => {
    const name = textOr(block.name, '')
    const input = asObject(block.input) ?? {}
    const { coordinate, path } = input
    return {
      ...(COMPUTER_ACTION_RE.test(name)
        ? { tool: 'computer', action: name }
        : { tool: name, action: input.action }),
      ...(Array.isArray(coordinate) && coordinate.length === 2 && { coordinate: coordinate.map(Number) }),
      ...Object.fromEntries(
        COPIED_INPUTS.filter((field) => field in input).map((field) => [field, input[field]]),
      ),
      ...(Array.isArray(path) && { path: path.map(String) }),
    }
  })
}

interface ClickDryDeps {
  now(): number
  platform: string
  /**
   * With null, clickDry returns an error result before it looks anything up.
   */
  bridge: Pick<ComputerTurnBridge, 'turn'> | null
  knowledge(about: { ask: string; frontApp: string; frontUrl: string }): Promise<string>
  /** The capabilities, client tools and model headers of the features that are switched on. */
  turnExtras(ask: string): {
    caps: string[]
    clientTools: JsonObject[]
    headers: { model?: string; claudeModel?: string }
  }
}

/**
 * Asks the model for one turn and reports the tool uses it proposes. Unusable input, a missing
 * bridge and a failed turn come back as results with an `error`. The knowledge lookup and
 * turnExtras run outside the try, so what they throw reaches the caller.
 */
export async function clickDry(input: ClickDryInput, deps: ClickDryDeps): Promise<JsonObject> {
  const { frame, elements } = input
  // Trimming comes before the cut, so an ask of blanks counts as missing and leading blanks do not
  // use up the limit.
  const ask = input.ask.trim().slice(0, ASK_MAX)
  const app = input.app.name.slice(0, APP_MAX)
  const base = { ok: false, acted: false, ask, app, pixelsOnly: !elements?.length }
  // The negated comparison also refuses NaN, which a test for zero or less would let through.
  if (!ask || !app || !frame.data || !(frame.width > 0 && frame.height > 0))
    return { ...base, error: 'ask, app and frame required', ms: 0 }
  if (!deps.bridge) return { ...base, error: 'no computer-turn bridge on this preload', ms: 0 }

  const startedAt = deps.now()
  const block = await deps.knowledge({ ask, frontApp: app, frontUrl: '' })
  const content = buildClickDryMessage({ ask, app: { name: app }, frame, elements }, block, deps)
  // Lists the blocks as text for the report. The image block has no text and shows up as
  // "[image]", which keeps the base64 data out of the result.
  const sent = { ...base, block, blocks: content.map(({ type, text }) => textOr(text, `[${type}]`)) }
  const { caps, clientTools, headers } = deps.turnExtras(ask)
  const request = {
    messages: [{ role: 'user', content }],
    toolset: true,
    displayWidth: frame.width,
    displayHeight: frame.height,
    site: '',
    url: '',
    surface: 'desktop',
    ask,
    clientTools,
    caps: [CAP_SERVER_CLEARS, CAP_FINISH_CHECK, CAP_AX_CHAIN, ...caps],
  }
  try {
    // The bridge throws on an abort or a deadline, but other failures arrive as a reply, so `ok`
    // has to be read from `success`.
    const reply = await deps.bridge.turn(request, { headers, timeoutMs: TURN_TIMEOUT_MS })
    return {
      ...sent,
      ok: reply.success === true,
      toolUses: proposedToolUses(reply.content),
      text: blocksOf(reply.content, 'text')
        .map(({ text }) => text)
        .join('\n'),
      stopReason: reply.stopReason,
      model: reply._model ?? reply.model,
      status: reply.status,
      errorClass: reply.errorClass,
      ms: deps.now() - startedAt,
    }
  } catch (error) {
    // Spreading `sent` keeps the blocks in the report, so a failed turn still shows what the model
    // was given.
    return { ...sent, error: String(error), ms: deps.now() - startedAt }
  }
}
