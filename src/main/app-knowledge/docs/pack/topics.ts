/*
 * Turns the sections of documentation pages into topics, each with an id, a title, a summary,
 * steps and interface labels. A section first has to pass the check of its heading, then that of
 * its full title, and finally has to yield steps or a summary; otherwise it is left out. One stats
 * object goes through all these text checks and extractions. Ids are made unique last, over the
 * topics of all pages together.
 */
import { ATLAS_CAPS } from '../../../../shared/atlas/caps.ts'
import type { AtlasTopic, AtlasTopicKind } from '../../../../shared/atlas/document.ts'
import { stripMd } from '../../../../shared/page-text/strip-markdown.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { trimChars, trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { CAPS } from '../extract/caps.ts'
import { type ExtractionStats, extractSummary, isKept } from '../extract/prose.ts'
import { extractSteps } from '../extract/steps.ts'
import { extractUiLabels } from '../extract/ui-labels.ts'
import { KEY_WORDS, MOD_WORDS } from '../keys/key-names.ts'
import type { ReadPage } from './docs-page.ts'
import { topicTitle } from './topic-title.ts'

const TITLE_MAX = 120
const ID_MAX = 80
/** Headings of what surrounds the documentation itself. */
const NOT_A_TOPIC =
  /^(?:related\b|see also|learn more|more (?:help|information|like this|resources)|in this article|on this page|contents?$|table of contents|feedback|was this|did this|need more help|still need help|next steps?$|what's next|contact|share this|legal|cookies?\b|privacy|sign in|subscribe|name$|references?$|comments?$|footer|navigation|get help|(?:error )?404\b|(?:page )?not found|access denied|just a moment|(?:gnu |end.user )?(?:.{0,20} )?licen[cs]e\b|copyright|trademarks?)/i
const BASICS =
  /\b(?:overview|basics|introduction|getting started|get started|workspace|interface|concepts?|essentials|how .+ works?)\b/i

/** Pages set the names of keys in bold too. */
const isLabel = (label: string) =>
  !KEY_WORDS.has(label.toLowerCase()) && !MOD_WORDS.has(label.toLowerCase()) && !/^Figure\s\d/.test(label)

/**
 * "Crop: Options" becomes "crop-options". NFKD splits an accented letter into its base letter and
 * a mark, and the mark turns into a dash. Dashes are trimmed after the cut, since the cut may
 * leave one at the end. A title without Latin letters or digits gives an empty string, which the
 * caller has to replace.
 */
const slug = (title: string) =>
  trimChars(
    cutCharsSafe(
      title
        .toLowerCase()
        .normalize('NFKD')
        .replace(/[^a-z\d]+/g, '-'),
      ID_MAX,
    ),
    '-',
  )

interface Reading {
  /** The name of the documented tool. */
  name: string
  stats: ExtractionStats
}

/**
 * Blank lines between the items are allowed; any other line, even an indented item, ends the list.
 */
const FIRST_LIST = /(?:^- .*\n*)+/m

/** "There are two ways:" says nothing without its list. */
function withList(summary: string, body: string, stats: ExtractionStats): string {
  if (!summary.endsWith(':')) return summary
  const [list = ''] = FIRST_LIST.exec(body) ?? []
  // Bounds the work on a long list. Twice the cap leaves room for the markup and punctuation that
  // are stripped from the items.
  const items = Array.from(list.slice(0, 2 * CAPS.summary).matchAll(/^- (.*)/gm), ([, item = '']) =>
    trimEndChars(stripMd(item), '.;, '),
  )
  const kept = items.filter((item) => item && isKept(item, stats))
  return cutCharsSafe(`${summary} ${kept.join('; ')}`, CAPS.summary)
}

function topicOf(page: ReadPage, index: number, { name, stats }: Reading): AtlasTopic | undefined {
  const { heading, body } = page.sections[index]!
  if (heading.length < 3 || NOT_A_TOPIC.test(heading)) return undefined
  const { title: fullTitle, subject } = topicTitle(page.sections, index)
  const title = cutCharsSafe(fullTitle, TITLE_MAX)
  if (!isKept(title, stats)) return undefined
  const steps = extractSteps(body, stats)
  const text = extractSummary(body, stats)
  const summary = steps.length > 0 ? text : withList(text, body, stats)
  // Steps are enough without a summary, in which case the title stands in for it below.
  if (steps.length === 0 && !summary) return undefined
  // Each chapter has an introduction, but few explain the application itself.
  const isBasic = BASICS.test(subject) && summary.toLowerCase().includes(name.toLowerCase())
  // Steps take precedence, so even an overview that names the tool is a "howto" once it has some.
  const kind: AtlasTopicKind = steps.length > 0 ? 'howto' : isBasic ? 'fundamental' : 'reference'
  return {
    id: slug(title) || 'topic',
    title,
    summary: summary || title,
    steps,
    uiLabels: extractUiLabels(body).filter(isLabel),
    sourceUrl: page.url,
    fetchedAt: page.fetchedAt,
    kind,
  }
}

/** The first sections of the pages that explain something. Each has an id of its own. */
export function topicsOf(pages: readonly ReadPage[], reading: Reading): AtlasTopic[] {
  const ids = new Set<string>()
  return pages
    .flatMap((page) => page.sections.flatMap((_, index) => topicOf(page, index, reading) ?? []))
    .slice(0, ATLAS_CAPS.topics)
    .map((topic) => {
      let { id } = topic
      // Three topics called "Crop" get "crop", "crop-2" and "crop-3". Checking the set each time
      // also skips a "crop-2" that came from a title of its own.
      for (let count = 2; ids.has(id); count++) id = `${topic.id}-${count}`
      ids.add(id)
      return { ...topic, id }
    })
}
