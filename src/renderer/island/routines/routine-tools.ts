import type { JobTrigger } from '../../../shared/daily/job-wording.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { wordSet } from '../../../shared/util/words.ts'

/** An application or a site that a routine works with. */
export interface RoutineTool {
  label: string
  /** The name of the application, for its icon. */
  app?: string
  /** The host of the site. Its icon stands for the tool where no application has one. */
  host?: string
}

const site = (words: string, label: string, host: string) => [words, { label, host }] as const
const app = (words: string, name: string, host?: string) =>
  [words, { label: name, app: name, ...(host && { host }) }] as const

const ROUTINE_TOOL_RULES = (
  [
    site('gmail', 'Gmail', 'mail.google.com'),
    site('google calendar', 'Google Calendar', 'calendar.google.com'),
    site('google docs?', 'Google Docs', 'docs.google.com'),
    site('google drive', 'Google Drive', 'drive.google.com'),
    site('google sheets?', 'Google Sheets', 'sheets.google.com'),
    app('slack', 'Slack', 'slack.com'),
    app('notion', 'Notion', 'notion.so'),
    app('linear', 'Linear', 'linear.app'),
    site('github', 'GitHub', 'github.com'),
    app('figma', 'Figma', 'figma.com'),
    app('discord', 'Discord', 'discord.com'),
    ['zoom', { label: 'Zoom', app: 'zoom.us', host: 'zoom.us' }],
    site('jira', 'Jira', 'atlassian.com'),
    site('stripe', 'Stripe', 'stripe.com'),
    site('vercel', 'Vercel', 'vercel.com'),
    site('supabase', 'Supabase', 'supabase.com'),
    app('spotify', 'Spotify', 'spotify.com'),
    app('(?<!google )calendar|meetings?', 'Calendar'),
    app('e?mails?|inbox', 'Mail'),
    app('finder|downloads|desktop folder|documents folder', 'Finder'),
    app('reminders?|tasks?|todos?', 'Reminders'),
    app('notes?', 'Notes'),
    app('imessage|messages', 'Messages'),
    app('safari', 'Safari'),
    app('chrome', 'Google Chrome', 'google.com'),
    app('arc', 'Arc'),
    app('terminal', 'Terminal'),
    app('xcode', 'Xcode'),
    app(String.raw`vs\s*code`, 'Visual Studio Code'),
    app('cursor', 'Cursor'),
    app('claude', 'Claude'),
    app('chatgpt', 'ChatGPT'),
  ] satisfies (readonly [string, RoutineTool])[]
).map(([words, tool]): [RegExp, RoutineTool] => [new RegExp(String.raw`\b(?:${words})\b`, 'i'), tool])

/** What a routine must not do names no tool. */
const NEGATION_CLAUSE_RE = /\b(?:do not|don['’]t|never)\s[^.;!\n]*/gi
const URL_TOKEN_RE = /https?:\/\/[^\s<>()[\]"'`,;]+/gi
const BARE_HOST_RE =
  /(?<![/@\w-])(?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+[a-z]{2,}(?=$|[\s/:?#),;\]"']|\.(?:\s|$))/gi
/** A bare name in running text is a host only with one of these endings: "notes.md" is a file. */
const KNOWN_TLDS = wordSet(
  `com org net io ai app dev co so us uk ca de fr jp au nl se ch eu edu gov me tv gg cc xyz tech cloud design tools page
  site run build work team studio pro info biz fm ly to is it es in kr br mx nz sg hk tw pl no dk fi ie at be pt cz vc news`,
)

function toolOfHost(host: string): RoutineTool {
  const known = ROUTINE_TOOL_RULES.find(
    ([, tool]) => tool.host === host || (tool.host && host.endsWith(`.${tool.host}`)),
  )
  return known?.[1] ?? { label: host, host }
}

function toolsIn(text: string): RoutineTool[] {
  const hosts = [
    ...(text.match(URL_TOKEN_RE) ?? []).map(siteHost),
    ...(text.match(BARE_HOST_RE) ?? [])
      .map((host) => host.toLowerCase().replace(/^www\./, ''))
      .filter((host) => KNOWN_TLDS.has(host.slice(host.lastIndexOf('.') + 1))),
  ]
  const prose = text.replace(URL_TOKEN_RE, ' ').replace(BARE_HOST_RE, ' ')
  const named = ROUTINE_TOOL_RULES.flatMap(([words, tool]) => (words.test(prose) ? [tool] : []))
  return [...named, ...hosts.filter(Boolean).map(toolOfHost)]
}

interface RoutineParts {
  ask: string
  trigger: JobTrigger
  /** The names of what it works with, as far as they are given. */
  tools?: readonly string[]
}

/** The applications and sites of a routine, each once. */
export function routineIconTiles({ ask, trigger, tools = [] }: RoutineParts): RoutineTool[] {
  const texts = [...tools, ask.replace(NEGATION_CLAUSE_RE, ' '), trigger.kind === 'folder' ? 'Finder' : '']
  return [...new Map(texts.flatMap(toolsIn).map((tool) => [tool.label, tool])).values()]
}
