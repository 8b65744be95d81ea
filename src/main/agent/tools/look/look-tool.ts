import type { PageLink } from '../../../../shared/page-text/link-lines.ts'
import { HIDDEN_SECRET, maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { cutCharsSafe, trimmedText } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { settledWithin } from '../../../../shared/util/settled-within.ts'
import { untilAborted } from '../../../../shared/util/until-aborted.ts'
import type { Accessibility } from '../../../desktop/accessibility/install.ts'
import { fieldLinesOf } from '../../../desktop/accessibility/window-text.ts'
import { isBrowserApp, isPrivateFront } from '../../../desktop/perception/privacy/sensitive-screen.ts'
import type { ProbeFront, TargetProbe } from '../../loop/checks/probe/target-probe.ts'
import { holds } from '../../loop/checks/reading.ts'
import type { LoopTool, ToolReceipt, ToolRunContext } from '../../loop/tool-contract.ts'
import type { HandleRecord, Handles } from '../../names/handles.ts'
import { selectionNote } from '../../situation/screen/selection.ts'
import { LOOK_TEXT_MAX, type WindowText } from '../../situation/screen/window-text.ts'
import { noReadNote, type PictureMiss, pictureNote, pictureOnlyNote } from './notes.ts'
import { stripGoogleOneTap } from './one-tap.ts'
import { formatPageLinks } from './page-links.ts'
import { readByPaging } from './paging.ts'
import { looksSecret } from './secret-token.ts'
import { isAuthenticatedAppUrl } from './signed-in-app.ts'
import { resolveNonIdLookTarget } from './target.ts'
import { viewStateNote } from './view-state.ts'

const HANDLE_ID = /^[wts]\d+$/
const FOUND_LINES_MAX = 40
/** A product's price and the rest of a table's row follow the name, each on a line of its own. */
const LINES_AFTER = 4
const FOUND_ELEMENTS_MAX = 10
const LABEL_MAX = 80
const SELECTION_CAP_MS = 1000
const SIGNED_IN_NOTE =
  '(this page needs the user to be signed in: read it with look, because fetching its URL will not show it)'

interface FoundElement {
  tag: string
  label: string
  handleId: string
}

export interface LookDeps {
  handles: Pick<Handles, 'get'>
  probe: Pick<TargetProbe, 'front' | 'isFront' | 'windows' | 'tabs'>
  /** Whether the front tab shows this very address. The probe's addresses are masked, so two documents can look the same. */
  frontShows(address: string): Promise<boolean>
  /** The visible text of the user's front window. */
  frontText(): Promise<WindowText>
  /** The front window's whole document, also what is scrolled out of sight. */
  textMarkers(signal: AbortSignal): Promise<{ text: string; truncated: boolean } | null>
  pageLinks(signal: AbortSignal): Promise<PageLink[]>
  getSelectedText: Accessibility['getSelectedText']
  /** The front app's elements that contain the text, each with a handle that the hands resolve. */
  axFind(query: { text: string; limit: number }, signal: AbortSignal): Promise<FoundElement[]>
  /** Presses a page key in the user's front app. Resolves to false when it was not pressed. */
  scroll(direction: 'down' | 'up'): Promise<boolean>
  /** Reads a window, tab or session that is not in front, without raising it. `frame` is a kept picture's id. */
  inPlace(
    askId: string,
    handle: HandleRecord,
    signal: AbortSignal,
  ): Promise<{ text: string; frame?: string } | null>
  /** Takes a picture of the front window for the planner's next turn, and returns its id. */
  picture(askId: string): Promise<string | { none: PictureMiss }>
  askScreenAccess(): void
  /** After a step that may have loaded a page in the user's browser: resolves once that page has loaded. */
  pageLoaded(askId: string): Promise<unknown>
  /** An earlier step may have changed the page, and with it the tab's title and address. */
  forgetCachedReads(): void
}

const failure = (error: string, out: string): ToolReceipt => ({ ok: false, error, out })
const joined = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join('\n')

const privateRefusal = (): ToolReceipt => ({
  ...failure('unreadable', noReadNote('it is private', 'sensitive')),
  data: { picture: 'sensitive' },
})

/** The lines that have a text, each with the empty lines that follow it. */
const linesWithText = (text: string): string[] => text.split(/\n(?=[^\n]*\S)/).filter((line) => line.trim())

function cleaned(text: string): string {
  const lines = linesWithText(maskScreenSecrets(stripGoogleOneTap(text).text))
  return lines
    .map((line, at) =>
      looksSecret(line, [lines[at - 1], lines[at + 1]]) ? line.replace(/\S+/, HIDDEN_SECRET) : line,
    )
    .join('\n')
    .trimEnd()
}

/** The lines that contain the text, each with its neighbours. */
function linesAround(text: string, find: string): string {
  const lines = linesWithText(text)
  const matches = (line: string) => line.toLowerCase().includes(find.toLowerCase())
  const near = lines.filter((_line, at) => lines.slice(Math.max(0, at - LINES_AFTER), at + 2).some(matches))
  return near.length > 0
    ? `(the lines around "${find}":)\n${near.slice(0, FOUND_LINES_MAX).join('\n').trimEnd()}`
    : `("${find}" is not in this text)\n${text}`
}

/** Applies the step's `find` and the size limit. */
function excerpt(text: string, { step }: ToolRunContext): { shown: string; cut: boolean } {
  const find = trimmedText(step.input.find)
  const wanted = find && text ? linesAround(text, find) : text
  return { shown: cutCharsSafe(wanted, LOOK_TEXT_MAX), cut: wanted.length > LOOK_TEXT_MAX }
}

/** Tells the planner what a window, tab or terminal shows: its text, and a picture when the text is not enough. */
export function lookTool(deps: LookDeps): LoopTool {
  const { handles, probe } = deps

  /** The visible text; null once the user has gone to another window or page. */
  async function textWhileInFront(page: ProbeFront): Promise<string | null> {
    const [now, read] = await Promise.all([probe.front(), deps.frontText().catch(() => null)])
    const isSame = now?.app === page.app && now.title === page.title
    return isSame && read && !isPrivateFront(now, read.rows) ? read.text : null
  }

  async function readPages(front: ProbeFront, first: string, find: string, signal: AbortSignal) {
    // A page that was still loading has a new title by now.
    const page = await probe.front()
    if (page?.app !== front.app || page.window !== front.window) return { text: first, truncated: true }
    return readByPaging(first, find, { scroll: deps.scroll, read: () => textWhileInFront(page) }, signal)
  }

  async function readFront(
    { step, signal }: ToolRunContext,
    front: ProbeFront,
  ): Promise<WindowText | 'private'> {
    const inBrowser = isBrowserApp(front.app)
    const find = trimmedText(step.input.find)
    const whole = step.input.full === true || find !== ''
    // The rows hold only the start of an editor's document.
    const [visible, markers] = await Promise.all([
      deps
        .frontText()
        .catch(
          (): WindowText => ({ text: null, cut: [], blank: 'the accessibility read failed or timed out' }),
        ),
      whole || !inBrowser ? deps.textMarkers(signal).catch(() => null) : null,
    ])
    if (isPrivateFront(front, visible.rows)) return 'private'
    // Without the toolbar's rows a private window cannot be ruled out.
    if (inBrowser && visible.text === null) return visible
    const mayPage = whole && inBrowser && !visible.blank && !visible.whole
    const document = markers ?? (mayPage ? await readPages(front, visible.text ?? '', find, signal) : null)
    if (!document?.text || (!whole && document.text.length <= (visible.text?.length ?? 0))) return visible
    // The document's text names a menu or a checkbox without its state.
    const fields = markers ? fieldLinesOf(visible.rows ?? []) : []
    return {
      text: [document.text, ...fields].join('\n'),
      cut: document.truncated ? ['text-cap'] : [],
      blank: null,
    }
  }

  async function foundElementsNote({ step, signal }: ToolRunContext): Promise<string> {
    const text = trimmedText(step.input.find)
    const found = text ? await deps.axFind({ text, limit: FOUND_ELEMENTS_MAX }, signal).catch(() => []) : []
    const lines = found.map(
      ({ tag, label, handleId }) => `- ${tag} "${oneLine(cleaned(label), LABEL_MAX)}" id=${handleId}`,
    )
    return lines.length > 0 ? `(elements that match "${text}":)\n${lines.join('\n')}` : ''
  }

  async function takePicture({ ask_id, signal }: ToolRunContext): Promise<string | { none: PictureMiss }> {
    const failed = { none: 'capture_failed' } as const
    return signal.aborted ? failed : deps.picture(ask_id).catch(() => failed)
  }

  /** For a window without page text. `controls` is what could be read of it. */
  async function lastRung(context: ToolRunContext, blank: string, controls: string): Promise<ToolReceipt> {
    const picture = await takePicture(context)
    const line = `[jarn-loop] look ${context.step.target || 'front'}: no text (${blank})`
    if (typeof picture === 'string') {
      console.log(`${line} → picture ${picture}`)
      const note = controls ? pictureNote(picture, [], undefined, blank) : pictureOnlyNote(picture, blank)
      return { ok: true, out: joined(controls, note), data: { frame: picture, blank } }
    }
    const miss = picture.none
    console.log(`${line}, no picture (${miss})`)
    if (miss === 'screen_recording') deps.askScreenAccess()
    const out = joined(
      noReadNote(blank, miss),
      miss !== 'sensitive' && controls && `Its controls:\n${controls}`,
    )
    return {
      ...failure(miss === 'screen_recording' ? 'needs_permission' : 'unreadable', out),
      data: { blank, picture: miss },
    }
  }

  async function lookAtFront(context: ToolRunContext, front: ProbeFront | null): Promise<ToolReceipt> {
    if (!front) return failure('unreadable', 'Jarn could not tell which window is in front. Look again once.')
    if (isPrivateFront(front)) return privateRefusal()
    const inBrowser = isBrowserApp(front.app)
    const [read, selected, links, elements] = await Promise.all([
      readFront(context, front),
      settledWithin(deps.getSelectedText({ clipboardFallback: false }), SELECTION_CAP_MS, ''),
      inBrowser ? deps.pageLinks(context.signal).catch(() => []) : [],
      foundElementsNote(context),
    ])
    if (read === 'private') return privateRefusal()
    const text = cleaned(read.text ?? '')
    if (read.blank || !text) return lastRung(context, read.blank ?? 'the window shows no text', text)

    const selection = selectionNote(text, cleaned(selected))
    const { shown, cut } = excerpt(text, context)
    const cuts = cut ? [...read.cut, 'length'] : read.cut
    const need = trimmedText(context.step.text)
    const lacksNeed = need !== '' && !holds(text, need)
    const picture = cuts.length > 0 || lacksNeed ? await takePicture(context) : undefined
    const frame = typeof picture === 'string' ? picture : undefined
    const url = inBrowser ? front.url : undefined
    const notes = joined(
      viewStateNote(text, url),
      isAuthenticatedAppUrl(url) && SIGNED_IN_NOTE,
      frame
        ? pictureNote(frame, cuts, need)
        : cuts.length > 0 && `(the text read above was cut (${cuts.join(', ')}))`,
    )
    const out = joined(shown, selection, elements, maskScreenSecrets(formatPageLinks(links).block), notes)
    return { ok: true, out, data: { from: url ?? front.app, ...(frame && { frame }) } }
  }

  async function lookBehind(context: ToolRunContext, id: string, handle: HandleRecord): Promise<ToolReceipt> {
    const title = context.situation.windows?.find((window) => window.id === id)?.title
    if (isPrivateFront({ title, ...handle })) return privateRefusal()
    const read = await deps.inPlace(context.ask_id, handle, context.signal).catch(() => null)
    if (!read)
      return failure(
        'not_in_front',
        `${id} (${handle.app}) could not be read where it is: open it, then look at front.`,
      )
    const text = cleaned(read.text)
    const { shown, cut } = excerpt(text, context)
    const { frame } = read
    const out = joined(
      shown,
      cut && '(the text read above was cut (length))',
      viewStateNote(text),
      frame && pictureNote(frame),
    )
    return { ok: true, out, data: { id, from: handle.app, ...(frame && { frame }) } }
  }

  async function resolve(target: string, front: ProbeFront | null, { situation }: ToolRunContext) {
    if (/^(?:front)?$/i.test(target)) return 'front'
    if (HANDLE_ID.test(target)) return target
    const [windows, tabs, isShown] = await Promise.all([
      probe.windows(),
      probe.tabs(),
      deps.frontShows(target).catch(() => false),
    ])
    if (isShown) return 'front'
    return resolveNonIdLookTarget(target, {
      front,
      windows: windows ?? situation.windows ?? [],
      tabs: tabs ?? situation.tabs ?? [],
    })
  }

  return {
    lane: 'screen',
    gate: 'none',
    async run(context) {
      const target = trimmedText(context.step.target)
      await untilAborted(deps.pageLoaded(context.ask_id), context.signal).catch(() => {})
      deps.forgetCachedReads()
      const front = await probe.front()
      const id = await resolve(target, front, context)
      if (id === 'front') return lookAtFront(context, front)
      const handle = id && handles.get(id)
      if (!handle)
        return failure(
          'not_found',
          `No open window, tab or session matches "${target}". Open it first, then look.`,
        )
      const inFront = handle.kind !== 'session' && (await probe.isFront(id))
      return inFront ? lookAtFront(context, front) : lookBehind(context, id, handle)
    },
  }
}
