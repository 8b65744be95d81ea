import type { ProjectSurvey } from '../../src/shared/backend/protocol/roadmap.ts'
import { splitSentences } from '../../src/shared/speech/sentences.ts'
import { oneLine } from '../../src/shared/util/one-line.ts'
import { listWords } from '../../src/shared/util/words.ts'
import type { Stack } from './stack.ts'
import type { Subject } from './subject.ts'

const SUMMARY_CHARS = 300
/** What project generators write about themselves. */
const TEMPLATE =
  /bootstrapped with|this template provides|minimal setup to get|getting started|create-(?:next|react|vue)|starter (?:kit|template)/i

/** Takes the first paragraph of plain text in a Markdown file. */
function firstParagraph(markdown: string): string {
  const paragraphs = markdown
    .replace(/```[\s\S]*?(?:```|$)|<!--[\s\S]*?-->|<[^>]+>/g, ' ')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, '')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .split(/\n\s*\n|\n(?=#)|(?<=^#.*)\n/m)
  const plain = paragraphs.find((text) => {
    const line = text.trim()
    return !/^(?:[#>|*\-=\d]|\[!)/.test(line) && line.split(/\s+/).length > 3
  })
  return oneLine((plain ?? '').replace(/[*_`]{1,3}/g, ''))
}

/** What the README says of the project itself; empty when a generator wrote it. */
export function ownReadme({ readme }: Pick<ProjectSurvey, 'readme'>): string {
  const first = firstParagraph(readme)
  return first && !TEMPLATE.test(readme.slice(0, 600)) ? first : ''
}

/** Says in a sentence or two what the project is, in its own words where it has some. */
export function summaryOf({ survey, name }: Subject, { assessed, nature, surface }: Stack): string {
  const own = ownReadme(survey) || survey.description
  if (own) return oneLine(splitSentences(own).slice(0, 2).join(' '), SUMMARY_CHARS)
  if (survey.files.length === 0) return `${name} has no files yet.`
  const { framework, notable_deps: tools } = assessed
  const kind =
    surface === 'unknown'
      ? 'project'
      : {
          api_backend: 'server',
          library_cli: 'tool',
          mobile_app: 'phone app',
          marketing_site: 'site',
        }[nature]
  const made = framework === 'unknown' ? '' : ` made with ${listWords([framework, ...tools.slice(0, 2)])}`
  return `A ${kind ?? 'web app'}${made}.`
}
