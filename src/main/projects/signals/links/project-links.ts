/*
 * Gathers a project's links from its git remote, the files that the Supabase and Vercel tools
 * leave in it, its top-level documents and the ends of its newest agent transcripts. The sources
 * are read side by side and joined into one list, from which the strongest link for each service
 * is chosen. A link from the remote or the Supabase file starts at 100, so scattered mentions in
 * texts rarely outweigh it. A source that is missing adds nothing.
 */
import { stat } from 'node:fs/promises'
import hostedGitInfo from 'hosted-git-info'
import { asObject, parseJson, textOr } from '../../../../shared/util/json.ts'
import { transcriptFolder } from '../../../desktop/terminals/agent-files/claude/project-folders.ts'
import { entriesOf, newestFirst, readText } from '../../../storage/read-files.ts'
import { gitInfo } from '../../../world/readers/projects/git-info.ts'
import type { PathRules } from '../project-folder.ts'
import { linksFromText, type ProjectLink, strongestLinks } from './links-in-text.ts'

/** What the folder is linked to outweighs what its texts mention. */
const LINKED_COUNT = 100
/**
 * These limits bound the work for one project: at most 8 documents and the ends of 3 transcripts
 * are read, however many there are.
 */
const DOCUMENTS_MAX = 8
const DOCUMENT_BYTES = 65_536
const TRANSCRIPTS_MAX = 3
const TRANSCRIPT_BYTES = 262_144
const PACKAGES_MAX = 20
const VERCEL_FILE_BYTES = 8192
const SUPABASE_FILE_BYTES = 200
const SUPABASE_REF = /^[a-z\d]{16,24}$/
/**
 * Keeps out the empty text that stands for a missing name, and any "/" that would change the
 * address built from the name.
 */
const VERCEL_NAME = /^[\w.-]{1,100}$/

async function remoteLink(folder: string): Promise<ProjectLink[]> {
  const { remote } = (await gitInfo(folder)) ?? {}
  // The browse address has no credentials, which a remote may hold.
  const hosted = remote ? hostedGitInfo.fromUrl(remote) : undefined
  // A remote on another host, or none, gives no link.
  if (hosted?.type !== 'github' && hosted?.type !== 'gitlab') return []
  const service = hosted.type === 'gitlab' ? 'GitLab' : 'GitHub'
  return [{ service, url: hosted.browse(), count: LINKED_COUNT }]
}

/** The database that the Supabase CLI has linked the folder to. */
async function supabaseLink({ path }: PathRules, folder: string): Promise<ProjectLink[]> {
  const file = path.join(folder, 'supabase', '.temp', 'project-ref')
  const ref = ((await readText(file, SUPABASE_FILE_BYTES + 1)) ?? '').trim()
  if (!SUPABASE_REF.test(ref)) return []
  return [{ service: 'Supabase', url: `https://supabase.com/dashboard/project/${ref}`, count: LINKED_COUNT }]
}

/**
 * Reads the end of a transcript, where the latest entries are. For 300,000 bytes it starts at
 * 300,000 − 262,144 = 37,856; a shorter file is read from 0.
 */
async function tailOf(path: string): Promise<string> {
  const size = await stat(path).then(
    (status) => status.size,
    () => 0,
  )
  return (await readText(path, TRANSCRIPT_BYTES, Math.max(0, size - TRANSCRIPT_BYTES))) ?? ''
}

/** The names under which the folder and its packages are linked to Vercel. */
async function vercelNames({ path }: PathRules, folder: string): Promise<string[]> {
  const groups = ['apps', 'packages'].map((group) => path.join(folder, group))
  const packages = await Promise.all(
    groups.map(async (group) =>
      (await entriesOf(group)).slice(0, PACKAGES_MAX).map(({ name }) => path.join(group, name)),
    ),
  )
  // The folder itself comes before its packages, so its own name is first when it is linked, and
  // vercelLink uses the first name.
  const files = [folder, ...packages.flat()].map((each) => path.join(each, '.vercel', 'project.json'))
  const texts = await Promise.all(files.map((file) => readText(file, VERCEL_FILE_BYTES)))
  return texts
    .map((text) => textOr(asObject(parseJson(text ?? ''))?.projectName, ''))
    .filter((name) => VERCEL_NAME.test(name))
}

/** The team's page of a project that is linked to Vercel, when another link names the team. */
function vercelLink(links: readonly ProjectLink[], names: readonly string[]): ProjectLink[] {
  // A Vercel link found in a text already names its team, so none is derived.
  if (!names[0] || links.some(({ service }) => service === 'Vercel')) return []
  // The team is read from a live address: "shop-acme.vercel.app" gives "acme", and with the name
  // "shop" the page is "/acme/shop".
  const team = links
    .map(({ url }) => /^https:\/\/[^-./]+-([^./]+)\.vercel\.app$/.exec(url)?.[1])
    .find(Boolean)
  return team ? [{ service: 'Vercel', url: `https://vercel.com/${team}/${names[0]}`, count: 1 }] : []
}

/** A project's repository, dashboards and live site, from its remote, its documents and the transcripts of agents. */
export async function collectProjectLinks(os: PathRules, folder: string): Promise<ProjectLink[]> {
  const { path, homeFolder } = os
  // Lower case, because linksFromText compares it with names that it has put in lower case.
  const project = path.basename(folder).toLowerCase()
  const documents = (await entriesOf(folder))
    .filter((entry) => entry.isFile() && /\.(?:mdx?|txt)$/i.test(entry.name))
    .slice(0, DOCUMENTS_MAX)
  const ofAgents = transcriptFolder(homeFolder, folder)
  const transcripts = (await entriesOf(ofAgents)).filter(({ name }) => name.endsWith('.jsonl'))
  const newest = await newestFirst(transcripts.map(({ name }) => path.join(ofAgents, name)))
  const [remote, database, own, said, names] = await Promise.all([
    remoteLink(folder),
    supabaseLink(os, folder),
    Promise.all(documents.map(({ name }) => readText(path.join(folder, name), DOCUMENT_BYTES))),
    Promise.all(newest.slice(0, TRANSCRIPTS_MAX).map((transcript) => tailOf(transcript.path))),
    vercelNames(os, folder),
  ])
  // The order settles ties, since strongestLinks keeps the earlier of two equal links. A document
  // that repeats the remote's address adds to it: 100 + 1 = 101.
  const links = [
    ...remote,
    ...database,
    ...own.flatMap((text) => linksFromText(text ?? '', project, true)),
    ...said.flatMap((text) => linksFromText(text, project, false)),
  ]
  // The Vercel link is derived last, because it needs the live sites among the links gathered so
  // far.
  return strongestLinks([...links, ...vercelLink(links, names)])
}
