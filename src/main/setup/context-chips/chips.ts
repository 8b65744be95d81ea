/*
 * Turns the probe of open apps, tabs and coding sessions into a few suggestions, each with a short
 * label and a full request. A running session comes first, then a tab with a telling title, then
 * apps from front to back until the limit. A shared set of chip ids keeps one kind from appearing
 * twice and lets a session or tab chip stand in for the matching app chip.
 */
import type { StarterChip } from '../../../shared/setup/starter-tasks.ts'
import { tabAsk } from '../../../shared/setup/tab-ask.ts'
import { textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { appLabel } from './app-labels.ts'

/** What is open on the desktop. */
export interface StarterContextProbe {
  /** Each name once, from front to back. */
  apps: readonly string[]
  tabs: readonly { app: string; title: string }[]
  /** The running coding agents. */
  sessions: readonly { agent: string; projectName: string }[]
}

const CHIPS_MAX = 3
/** A longer label would not fit on a chip. */
const LABEL_MAX = 36
/**
 * The pattern must match the whole title, so 'Home' is generic and 'Home insurance' is not.
 */
const GENERIC_TAB =
  /^(?:(?:a )?(?:new|blank|empty) (?:private |incognito )?(?:tab|page|window)|new incognito tab|start ?page|home|home ?page|favou?rites|top sites|speed dial|untitled|about:blank|loading\W*)$/i

const cleanText = (value: unknown, max: number): string => oneLine(textOr(value, ''), max)
/**
 * The fallback replaces a long label as a whole rather than cutting it. The session wording takes
 * 17 characters, which leaves 19 for the project; the tab wording takes 9, which leaves 27 for the
 * title.
 */
const titleThatFits = (full: string, fallback: string): string => (full.length <= LABEL_MAX ? full : fallback)

/**
 * Uses the first session whose project name is not blank. The caller adds the id.
 */
function sessionChip(sessions: StarterContextProbe['sessions']): Omit<StarterChip, 'id'> | undefined {
  for (const { agent, projectName } of sessions) {
    const project = cleanText(projectName, 80)
    if (!project) continue
    // Any agent whose name does not contain 'codex' is called Claude.
    const [name, short] = /codex/i.test(agent) ? ['Codex', 'Codex'] : ['Claude Code', 'Claude']
    return {
      label: titleThatFits(`See how ${project} is going`, `Check on ${short}`),
      hoverPreview: "I'll read the session and tell you where it stands.",
      ask: `Check what ${name} is doing in ${project} right now and give me a quick summary.`,
    }
  }
  return undefined
}

function tabChip(tabs: StarterContextProbe['tabs']): Omit<StarterChip, 'id'> | undefined {
  for (const tab of tabs) {
    const title = cleanText(tab.title, 120)
    if (!title || GENERIC_TAB.test(title)) continue
    // The ask carries up to 120 characters of the title even when the label had to fall back on
    // the general wording.
    return {
      label: titleThatFits(`Sum up "${title}"`, 'Sum up my open tab'),
      hoverPreview: "I'll read the page and give you the short version.",
      ask: tabAsk(cleanText(tab.app, 20) || 'Browser', title),
    }
  }
  return undefined
}

function appChip(app: string): StarterChip | undefined {
  const known = appLabel(app)
  if (!known) return undefined
  const { kind, short } = known
  // The ask names the app as the desktop does, such as 'Google Chrome', while the label uses the
  // short 'Chrome'.
  const name = cleanText(app, 28) || short
  // The id depends on the kind alone, so two editors share 'ctx_editor' and the second is dropped.
  // The ids set by hand in the builder below must keep this form.
  const id = `ctx_${kind}`
  // A new kind needs its own case here; without one the function would return undefined and the
  // app would get no chip.
  switch (kind) {
    case 'browser':
      return {
        id,
        label: `Sum up my ${short} tab`,
        hoverPreview: "I'll read the page and give you the short version.",
        ask: `Look at my open ${name} window and give me a quick 3-bullet summary.`,
      }
    case 'editor':
      return {
        id,
        label: `Look over ${short}`,
        hoverPreview: "I'll read what's on screen and tell you what I see.",
        ask: `Look at my open ${name} window and summarize what I am working on.`,
      }
    case 'notes':
      return {
        id,
        label: `Tidy up my ${short}`,
        hoverPreview: "I'll show you a cleaner setup before I move anything.",
        ask: `Look at my open ${name} window, pull out the key action items, and propose a cleaner setup before moving anything.`,
      }
    case 'comms':
      return {
        id,
        label: `Draft a ${short} reply`,
        hoverPreview: "I'll write a draft. You decide if it gets sent.",
        ask: `Read the open thread in ${name} and draft a short reply. Do not send it.`,
      }
  }
}

/** Builds chips for what the user has open now: at most three, and one of each kind. */
export function buildContextStarterChips({ apps, tabs, sessions }: StarterContextProbe): StarterChip[] {
  const chips: StarterChip[] = []
  const taken = new Set<string>()
  const session = sessionChip(sessions)
  if (session) {
    chips.push({ id: 'ctx_session_0', ...session })
    // The agent works in the project that the editor shows.
    taken.add('ctx_editor')
  }
  const tab = tabChip(tabs)
  if (tab) {
    // The number is the chip's place and not the tab's index: 1 after a session chip, otherwise 0.
    chips.push({ id: `ctx_tab_${chips.length}`, ...tab })
    // The tab already stands for the browser, so a browser app must not add a second chip about
    // the same page.
    taken.add('ctx_browser')
  }
  for (const app of apps) {
    if (chips.length >= CHIPS_MAX) break
    const chip = appChip(app)
    // Unknown apps and kinds already covered use up no place, so apps further back can still fill
    // the row.
    if (!chip || taken.has(chip.id)) continue
    taken.add(chip.id)
    chips.push(chip)
  }
  return chips
}
