// The scripts that run in the pages of a background worker. Each evaluates to JSON text.
import { callOf, jsonCallOf } from './call.ts'
import type { ControlAct, ControlQuery } from './contract.ts'
import actOnControl from './in-page/entries/worker/act-on-control.ts?page-script'
import answerDialogs from './in-page/entries/worker/answer-dialogs.ts?page-script'
import dialogs from './in-page/entries/worker/dialogs.ts?page-script'
import identify from './in-page/entries/worker/identify.ts?page-script'
import probeControl from './in-page/entries/worker/probe-control.ts?page-script'
import readPage from './in-page/entries/worker/read-page.ts?page-script'

/** Evaluates the script while the page's dialogs are answered without being shown. */
export const guarded = (script: string): string => `(${callOf(answerDialogs)},${script})`

export const identifyJs = (nonce: string): string => jsonCallOf(identify, { nonce })

export const readPageJs = (request: { nonce: string; maxRows: number; maxText: number }): string =>
  jsonCallOf(readPage, request)

export const PAGE_DIALOGS_JS = jsonCallOf(dialogs)

export const probeControlJs = (query: ControlQuery): string => jsonCallOf(probeControl, query)

export const actOnControlJs = (act: ControlAct): string => jsonCallOf(actOnControl, act)

const LEFT = 'globalThis[Symbol.for("jarn.crew.left")]'

/** Marks the page that the tab is about to leave, unless the address only leads to another place in it. */
export const leavePageJs = (url: string): string =>
  url.includes('#')
    ? `(${LEFT}=location.href.split("#")[0]!==${JSON.stringify(url.split('#')[0])})`
    : `(${LEFT}=true)`

/** Evaluates the script in any page but a marked one, for which the result is null. */
export const unlessLeftJs = (script: string): string => `(${LEFT}?null:${script})`
