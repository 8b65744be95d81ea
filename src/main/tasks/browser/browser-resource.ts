/*
 * Gives one task its browser tool, along with the controls, preview and cleanup around it. A tool
 * call first has its outgoing text checked, then runs on the browser that the place picked, where
 * acts are judged by a check bound to that call; what comes back is noted as text the worker has
 * read. The tool and the lifecycle methods work on the same two browsers, place and sign-in
 * offers, held in the closure of the task. Ending always goes through `leave` first, which settles
 * the hand-off and the shared pages before the task's own browser is suspended or closed.
 */
import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import type { TaskWindows } from '../../browsers/hand-off/task-windows.ts'
import { browserHandoffNote } from '../../browsers/hand-off/worker-lines.ts'
import type { JarnBrowserHost } from '../../browsers/own-browser/browser-host.ts'
import type { LaunchChromium } from '../../browsers/own-browser/launch-chromium.ts'
import { PASSWORD_LINE } from '../../browsers/workers/lines.ts'
import { CommandPolicyHold, commandKey } from '../../safety/commands/approval.ts'
import { isOnThisComputer, webAddress } from '../../safety/outflow/places.ts'
import type { CreateRuntimeResources, RuntimeResource } from '../contract/runtime-resource.ts'
import type { ToolCall, ToolOutput, WorkerTool } from '../contract/worker-tool.ts'
import { createProjectPaths } from '../worker/tools/project-paths.ts'
import { createBrowserPlace } from './browser-place.ts'
import { createOwnFiles } from './own-files.ts'
import { pageDangerOf } from './page-danger.ts'
import { createPageTexts } from './page-texts.ts'
import { createSignInOffers } from './sign-in-offers.ts'
import { type CheckPageAct, TaskBrowser } from './task-browser.ts'
import { workerWindows } from './worker-windows.ts'

/** These change nothing outside the task's own pages. */
const READS = ['inspect', 'screenshot', 'list', 'scroll', 'close']

interface BrowserResourceDeps {
  /** Starts a browser for one task. */
  launch: LaunchChromium
  /** The browser that all tasks share. */
  host: JarnBrowserHost
  /**
   * The place and the sign-in offers both use these. A crew's place gets them wrapped by
   * `workerWindows`.
   */
  windows: TaskWindows
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
}

/**
 * Joins the text blocks by line breaks. A block without text leaves an empty line: "a", a picture
 * and "b" give "a", an empty line and "b".
 */
const textOf = (output: ToolOutput): string =>
  typeof output === 'string' ? output : output.map((block) => ('text' in block ? block.text : '')).join('\n')

/** Asks the user before the worker pays, deletes, sends or publishes something, except in pages of this computer. */
const checkWith =
  ({ approvals }: ToolCall): CheckPageAct =>
  async (page, act) => {
    const url = webAddress(page.url())
    if (!url || isOnThisComputer(url)) return
    // Rejects when the control can't be read, and that rejection is passed on instead of counting
    // as harmless.
    const { control, amount, isPassword } = await pageDangerOf(page, act)
    // A plain error and no hold, so no approval lets the worker fill in a password. It must come
    // before the next line, because a password field may have no dangerous control and would
    // return there.
    if (isPassword && act.action === 'fill') throw new Error(PASSWORD_LINE)
    if (!control) return
    // The approval key is made from this sentence. Control "Confirm" with amount €57 ends in "for
    // €57"; without an amount that part is left out.
    const command = `press "${control}" on ${siteHost(url.href)}${amount ? ` for ${amount}` : ''}`
    const key = commandKey('browser', [command])
    const reason = 'may pay, send, publish or delete something'
    // The hold is thrown instead of waiting for an answer here. A later call passes once its
    // approvals allow the same key.
    if (!approvals.allows(key))
      throw new CommandPolicyHold({ verdict: 'ask', reason, command, isAct: true }, key)
  }

/** Returns the function that gives a task its browser. */
export function createBrowserResource({ launch, host, windows, assertNotBlocked }: BrowserResourceDeps) {
  return (setting: Parameters<CreateRuntimeResources>[0]): RuntimeResource => {
    const { taskId, root, folder, sourcePath, crew, privateTexts, browser: wishes, onChange } = setting
    const paths = createProjectPaths({ root, sourcePath, assertNotBlocked, crew: crew ?? undefined })
    const texts = createPageTexts(privateTexts)
    const common = { folder, paths, files: createOwnFiles(root, paths), onChange, launch }
    const own = new TaskBrowser(common)
    // Differs from `own` only in `share`, which gets the browser from the host under the task's
    // id. Files, paths and `onChange` are the same for both.
    const shared = new TaskBrowser({ ...common, share: () => host.acquire(taskId) })
    const surface = {
      link: { crewId: `task-${taskId}`, workerId: taskId },
      holder: { taskId, label: 'Jarn' },
      artifactDir: `${folder}/artifacts`,
    }
    // A crew brings its own surface and gets no sign-in offers; otherwise the task's own surface
    // is used.
    const place = createBrowserPlace(
      crew
        ? {
            own,
            shared,
            offersSignIn: false,
            surface: crew.browser.surface,
            windows: workerWindows(windows, crew.browser.isUser),
            wishes: {
              ...wishes,
              isWebTask: true,
              // Replaces the callback that the spread copied, so that the crew hears of the choice
              // as well as the task.
              onChoice(choice) {
                wishes.onChoice(choice)
                crew.browser.onChoice(choice)
              },
            },
          }
        : { windows, surface, wishes, own, shared },
    )
    const signIns = createSignInOffers({
      taskId,
      host,
      windows,
      place,
      resume: setting.resumeAfterSignIn,
      tell: setting.tell,
    })
    /** Resolves to the address that the task was on, once its pages are closed. */
    let leaving = Promise.resolve('')
    // A task can have pages in both browsers, so lookups by id go through the joined list.
    const list = () => [...own.list(), ...shared.list()]
    // An id that neither browser knows goes to `own`.
    const ownerOf = (pageId: string) => (shared.has(pageId) ? shared : own)
    const addressOf = (pageId: unknown) => list().find(({ id }) => id === pageId)?.url ?? place.currentUrl()

    // Checks the actions that can carry text to a page; others pass at once. Throws a hold when
    // the user has to agree first.
    async function hold(input: JsonObject, address: string, { approvals }: ToolCall): Promise<void> {
      const { action, url, text, path } = input
      // The address is itself what gets sent here, so the new one is checked and not that of the
      // current page.
      if (action === 'open') await texts.hold({ by: 'open', address: textOr(url, '') }, approvals)
      // Answering a prompt gives the page a text just as typing does. A missing text counts as
      // empty.
      if (action === 'type' || action === 'dialog')
        await texts.hold({ by: 'type', address, text: textOr(text, '') }, approvals)
      if (action === 'upload') {
        // Resolved first, because the check reads the file at the absolute path.
        const { absolute } = await paths.pathFor(path)
        await texts.hold({ by: 'upload', address, path: absolute }, approvals)
      }
    }

    const tool: WorkerTool = {
      // Without `accept` a dialog call just tells what the dialog says, so it counts as reading.
      isReadOnly: ({ action, pageId, accept }) =>
        READS.includes(String(action)) ||
        (action === 'open' && pageId === undefined) ||
        (action === 'dialog' && accept === undefined),
      async run(input, call) {
        // Comes before the run, so a held text has not reached the page yet.
        await hold(input, addressOf(input.pageId), call)
        const used = place.run(input, { check: checkWith(call), signal: call.signal })
        const output = await untilAborted(used, call.signal)
        const text = textOf(output)
        // Taken after the run, so a choice made during it counts. No mode and "headless" mean not
        // signed in; any other mode, such as "user", makes the text private.
        const isSignedIn = ![undefined, 'headless'].includes(place.choice()?.mode)
        // Output that is JSON with a `url` is noted under that address, other output under the
        // current one.
        texts.read(text, textOr(asObject(parseJson(text))?.url, place.currentUrl()), isSignedIn)
        return output
      },
    }

    /** What the task has opened in browsers that others use too. */
    function leave({ isFinished = false } = {}): Promise<string> {
      // Read before the endings start, since they may change what the place reports.
      const address = place.currentUrl()
      const ends = [signIns.end(), shared.suspend(), place.endHandoff(isFinished)]
      // Set without awaiting, so `lastHandoffPage` gets the running promise at once. `allSettled`
      // keeps one failed ending from hiding the address; in "user" mode the address is asked for
      // again afterwards.
      leaving = Promise.allSettled(ends).then(() =>
        place.choice()?.mode === 'user' ? place.currentUrl() : address,
      )
      return leaving
    }

    return {
      tools: { browser: tool },
      list,
      // Without a hand-off no browser is decided and the note is empty.
      async openingNote() {
        const { handoff } = wishes
        return handoff ? browserHandoffNote(handoff, await place.decideBrowser('hand-off')) : ''
      },
      signInFor: (question, isSignIn) => (crew ? null : signIns.noteQuestion(question, isSignIn)),
      signInReply: signIns.reply,
      // Closing a page returns an empty object. Other actions return a preview, taken after any
      // input has been passed on.
      async control(action, id, input) {
        const browser = ownerOf(id)
        if (action === 'stop-resource') {
          await browser.tool({ action: 'close', pageId: id })
          return {}
        }
        if (action === 'browser-input') await browser.input(id, input as JsonObject)
        return browser.preview(id)
      },
      // In "user" mode the source is a window, otherwise the last running page in the list that
      // isn't blank. Undefined when there is none.
      pipSource() {
        if (place.choice()?.mode === 'user') return { kind: 'window', windowId: place.windowId }
        const browser = place.pages()
        // An empty page sends no pictures.
        const newest = browser
          .list()
          .findLast(({ status, url }) => status === 'running' && url !== 'about:blank')
        return newest && { kind: 'screencast', browser, pageKey: newest.id }
      },
      // Resolves to an empty string as long as nothing has called `leave`.
      lastHandoffPage: () => leaving,
      async suspend() {
        // A crew shows its result itself, and its windows stand where the user wants the screen back.
        await leave({ isFinished: !crew })
        await own.suspend()
      },
      // Waits for the hand-off to end before both browsers close side by side.
      async close() {
        await leave()
        await Promise.all([own.close(), shared.close()])
      },
      // Starts the same steps as `close` but waits for none of them.
      closeNow() {
        void leave()
        void own.close()
        void shared.close()
      },
    }
  }
}
