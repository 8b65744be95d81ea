import { asObject, type JsonObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { untilAborted } from '../../../shared/util/until-aborted.ts'
import type { LaunchChromium } from '../../browsers/own-browser/launch-chromium.ts'
import type { CreateRuntimeResources, RuntimeResource } from '../contract/runtime-resource.ts'
import type { ToolCall, ToolOutput, WorkerTool } from '../contract/worker-tool.ts'
import { createProjectPaths } from '../worker/tools/project-paths.ts'
import { createOwnFiles } from './own-files.ts'
import { createPageTexts } from './page-texts.ts'
import { TaskBrowser } from './task-browser.ts'

/** These change nothing outside the task's own pages. */
const READS = ['inspect', 'screenshot', 'list', 'scroll', 'close']

interface BrowserResourceDeps {
  launch: LaunchChromium
  /** Throws for a path in a folder that the user blocked. */
  assertNotBlocked(path: string): void
}

const textOf = (output: ToolOutput): string =>
  typeof output === 'string' ? output : output.map((block) => ('text' in block ? block.text : '')).join('\n')

/** Returns the function that gives a task its browser. */
export function createBrowserResource({ launch, assertNotBlocked }: BrowserResourceDeps) {
  return ({
    root,
    folder,
    sourcePath,
    crew,
    privateTexts,
    onChange,
  }: Parameters<CreateRuntimeResources>[0]): RuntimeResource => {
    const paths = createProjectPaths({ root, sourcePath, assertNotBlocked, crew: crew ?? undefined })
    const texts = createPageTexts(privateTexts)
    const browser = new TaskBrowser({ folder, paths, files: createOwnFiles(root, paths), onChange, launch })
    const addressOf = (pageId: unknown) => browser.list().find(({ id }) => id === pageId)?.url ?? ''

    async function hold(input: JsonObject, { approvals }: ToolCall): Promise<void> {
      const address = addressOf(input.pageId)
      const text = textOr(input.text, '')
      if (input.action === 'open') await texts.hold({ by: 'open', address: textOr(input.url, '') }, approvals)
      if (input.action === 'type' || input.action === 'dialog')
        await texts.hold({ by: 'type', address, text }, approvals)
      if (input.action === 'upload') {
        const { absolute } = await paths.resolve(input.path)
        await texts.hold({ by: 'upload', address, path: absolute }, approvals)
      }
    }

    const tool: WorkerTool = {
      isReadOnly: ({ action, pageId, accept }) =>
        READS.includes(String(action)) ||
        (action === 'open' && pageId === undefined) ||
        (action === 'dialog' && accept === undefined),
      async run(input, call) {
        await hold(input, call)
        const output = await untilAborted(browser.tool(input), call.signal)
        const text = textOf(output)
        texts.read(text, textOr(asObject(parseJson(text))?.url, ''), false)
        return output
      },
    }

    return {
      tools: { browser: tool },
      list: () => browser.list(),
      async control(action, id, input) {
        if (action === 'stop-resource') {
          await browser.tool({ action: 'close', pageId: id })
          return {}
        }
        if (action === 'browser-input') await browser.input(id, input as JsonObject)
        return browser.preview(id)
      },
      pictures() {
        const newest = browser.list().findLast(({ status }) => status === 'running')
        return newest && { kind: 'screencast', browser, pageKey: newest.id }
      },
      suspend: () => browser.suspend(),
      close: () => browser.close(),
      closeNow: () => void browser.close(),
    }
  }
}
