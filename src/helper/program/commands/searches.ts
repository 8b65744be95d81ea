/*
 * Answers questions about an app from a flat dump of its elements: which of them carry a text,
 * what the text of a window is, and which address its page has. The first two take a new dump as
 * long as the tree is reported as unhealthy, while `url` makes do with its first. Order matters,
 * because the text is joined, and the first matches are picked, in the order of the dump.
 */
import { axRowStateText } from '../../../shared/desktop/accessibility-view.ts'
import type { HelperElement, HelperInputs } from '../../../shared/desktop/helper/commands.ts'
import type { Apps, DumpRequest, Elements } from '../back.ts'
import { type Command, type Commands, pause, Refusal, requestOf } from './command.ts'

const MAX_TEXT = 100_000
const FOUND_MAX = 10
/** A long page takes more than the usual time. */
const WHOLE_TEXT_MS = 4000
const LOOK_AGAIN_MS = 250

/** Whether a box is ticked or a choice is made. */
function stateText({ tag, checked, selected }: HelperElement): string {
  // Where both facts are there, `checked` wins: false there and true in `selected` counts as not
  // chosen.
  if (tag === 'radio') return axRowStateText((checked ?? selected) === true ? { selected: true } : {})
  const isBox = tag === 'checkbox' || tag === 'switch'
  return isBox && checked !== undefined ? axRowStateText({ checked }) : ''
}

/** What a person reads of an element; undefined for a container. */
function readableText(element: HelperElement): string | undefined {
  // A known state comes first, then the value of the tags that begin with 'text', then the label.
  // An empty value doesn't fall back to the label; `textmarkers` drops such an element.
  const { tag, label, value } = element
  if (tag === 'webarea' || tag === 'scrollarea') return undefined
  const state = stateText(element)
  if (state) return `${label}${state}`
  return (tag.startsWith('text') ? value : undefined) ?? label
}

/** The commands that look for something among an app's elements. */
export function createSearchCommands(elements: Elements, apps: Apps | undefined): Commands {
  /** Waits for an app that is still building the elements of its pages. */
  async function dumpWithPages(asked: DumpRequest, signal: AbortSignal) {
    let dump = await elements.dump(asked, signal)
    // This counts no tries: it goes on until a dump is healthy or something rejects, and the
    // signal goes to each pause and dump for that.
    while (dump.incomplete?.includes('tree-unhealthy')) {
      await pause(LOOK_AGAIN_MS, signal)
      dump = await elements.dump(asked, signal)
    }
    return dump
  }

  const axfind: Command<{ ok: true; elements: HelperElement[]; method: string }> = async ({
    input,
    signal,
  }) => {
    // An empty role or text fits everything, so a request with only a pid gets the first 10
    // elements.
    const { pid, role = '', text = '', limit = FOUND_MAX } = requestOf<HelperInputs['axfind']>(input)
    const dump = await dumpWithPages({ pid, focusedWindow: false }, signal)
    const [kind, wanted] = [role.toLowerCase(), text.toLowerCase()]
    // The role is compared with both names, so 'button' and 'AXButton' each find an element with
    // that tag and that role.
    const found = dump.elements.filter(
      (each) =>
        (!kind || [each.tag, each.role?.toLowerCase()].includes(kind)) &&
        each.label.toLowerCase().includes(wanted),
    )
    return { ok: true, elements: found.slice(0, limit), method: 'tree' }
  }

  return {
    axfind,
    async textmarkers({ input, signal }) {
      const { pid, windowId: window } = requestOf<HelperInputs['textmarkers']>(input)
      const asked = { pid, window, focusedWindow: true, scrolled: true, budgetMs: WHOLE_TEXT_MS }
      const dump = await dumpWithPages(asked, signal)
      // The document, where the window shows one.
      const page = dump.elements.findIndex(({ tag }) => tag === 'webarea')
      // Without a web area, `page` is -1 and the slice starts at 0, with the whole list. Otherwise
      // it starts right after the page's own element.
      const text = dump.elements
        .slice(page + 1)
        .flatMap((each) => readableText(each) || [])
        .join('\n')
      // `chars` keeps the length from before the cut: of 120,000 characters, 100,000 are returned,
      // with `chars` at 120,000 and `truncated` true.
      const truncated = dump.partial || text.length > MAX_TEXT
      return { ok: true, text: text.slice(0, MAX_TEXT), chars: text.length, truncated, method: 'tree' }
    },
    async url({ signal }) {
      const front = await apps?.front()
      const dump = await elements.dump({ pid: front?.pid, focusedWindow: true }, signal)
      const url = dump.elements.find((each) => each.tag === 'webarea')?.url
      if (!url) throw new Refusal('no-url')
      return { ok: true, url }
    },
  }
}
