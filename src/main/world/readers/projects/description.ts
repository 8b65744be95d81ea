import { join } from 'node:path'
import { decodeHTML } from 'entities'
import { sectionize } from '../../../../shared/page-text/sections.ts'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { readText } from '../../../storage/read-files.ts'

const TITLE_MAX = 100
const ABOUT_MAX = 200
/** What the tools that create a project write there. */
const DEFAULT_TITLE = /^(?:vite \+ .*|react app|create next app|document|%\w+%)$/i
const PUBLIC_SITE = /^https?:\/\/(?!localhost\b|127\.)[^\s/@]+\.[^\s/@]+(?:\/\S*)?$/i

export interface ProjectDescription {
  title?: string
  about?: string
  site?: string
}

function pageAbout(page: string): string {
  const meta = page.match(/<meta\s[^<>]*>/gi)?.find((tag) => /\sname\s*=\s*["']?description\b/i.test(tag))
  return decodeHTML(/\scontent\s*=\s*(["'])(.*?)\1/is.exec(meta ?? '')?.[2] ?? '')
}

function describeProject(manifestText: string, page: string, readme: string): ProjectDescription {
  const manifest = asObject(parseJson(manifestText))
  const pageTitle = oneLine(decodeHTML(/<title\b[^<>]*>([^<]*)/i.exec(page)?.[1] ?? ''), TITLE_MAX)
  const heading = sectionize(readme).find(({ level }) => level === 1)?.heading ?? ''
  const title = pageTitle && !DEFAULT_TITLE.test(pageTitle) ? pageTitle : oneLine(heading, TITLE_MAX)
  const about = oneLine(textOr(manifest?.description, '') || pageAbout(page), ABOUT_MAX)
  const homepage = oneLine(textOr(manifest?.homepage, ''), 300)
  return presentFields({
    title,
    about: about !== title && about,
    site: PUBLIC_SITE.test(homepage) && homepage,
  })
}

/** What a project's manifest, start page and README say about it. */
export async function projectDescriptor(folder: string): Promise<ProjectDescription> {
  async function firstReadable(limit: number, ...names: string[]): Promise<string> {
    let text: string | null = null
    for (const name of names) text ??= await readText(join(folder, name), limit)
    return text ?? ''
  }
  const texts = await Promise.all([
    firstReadable(64_000, 'package.json'),
    firstReadable(32_000, 'index.html', 'public/index.html'),
    firstReadable(8000, 'README.md', 'readme.md', 'README'),
  ])
  return describeProject(...texts)
}
