/**
 * Holds a fixed table of commands, grouped by application, in which each command is a compact row
 * of goal, template, parameter text and effect. It is plain data and runs nothing. The names in
 * braces in a template must be the ones that the parameter text lists, because a value finds its
 * place by name. A row that only shows or opens something leaves the effect out. The effect
 * matters later: for prefill, fire.ts passes the given values to the search for evidence, and
 * offered.ts tells the planner that nothing is sent.
 */
type SideEffect = 'none' | 'prefill' | 'creates' | 'commits'
/** What it does, its link or command line, its parameters ("?" marks an optional one), and what it changes. */
type CommandRow = readonly [goal: string, template: string, params?: string, sideEffect?: SideEffect]

/**
 * One record stands for one application, and each bundle id occurs once in the table, so a further
 * command belongs in the existing record. The rows of a record may use different channels: the one
 * for VS Code has three command lines and one link. A link may have the application's own scheme
 * or be a web address, as with Teams, whose rows all start with https.
 */
interface AppCommands {
  /**
   * Has to match the identifier that macOS reports, letter for letter. fire.ts compares an entry's
   * bundle id with that of the application in front, and offered.ts looks entries up by it, so
   * with a misspelt id the commands would neither be offered for the application nor find it in
   * front.
   */
  bundleId: string
  /** The page that describes them. */
  docs: string
  commands: readonly CommandRow[]
}

/**
 * Shared by the five Obsidian rows that address a vault; only the one for choosing a vault does
 * without. The first word has to stay "vault", since the templates contain {vault}. It has no
 * question mark, so the parameter is required, and a command without it is refused instead of
 * going to whichever vault is open.
 */
const VAULT = 'vault (name or id)'

/**
 * Commands of applications that can be started from outside. Jarn asks before those that commit at once, and before those
 * that create something when nobody has ordered it.
 */
export const APP_COMMANDS: readonly AppCommands[] = [
  {
    bundleId: 'com.apple.mail',
    docs: 'https://developer.apple.com/library/ios/featuredarticles/iPhoneURLScheme_Reference/MailLinks/MailLinks.html',
    commands: [
      [
        'new email',
        'mailto:{to}?cc={cc}&bcc={bcc}&subject={subject}&body={body}',
        'to (mail address), cc?, bcc?, subject?, body?',
        'prefill',
      ],
    ],
  },
  {
    bundleId: 'com.apple.Maps',
    docs: 'https://developer.apple.com/library/iad/featuredarticles/iPhoneURLScheme_Reference/MapLinks/MapLinks.html',
    commands: [['search a place on the map', 'maps:?q={query}', 'query']],
  },
  {
    bundleId: 'com.apple.shortcuts',
    docs: 'https://support.apple.com/guide/shortcuts-mac/apda283236d7/9.0/mac',
    commands: [
      ['create a new shortcut', 'shortcuts://create-shortcut'],
      ['edit one of my shortcuts', 'shortcuts://open-shortcut?name={name}', 'name'],
      [
        'run one of my shortcuts',
        'shortcuts://run-shortcut?name={name}&input=text&text={text}',
        'name, text?',
        'commits',
      ],
    ],
  },
  {
    bundleId: 'com.apple.Dictionary',
    docs: 'https://github.com/raycast/script-commands',
    commands: [['look up a word in the dictionary', 'dict://{word}', 'word']],
  },
  {
    bundleId: 'com.apple.AppStore',
    docs: 'https://github.com/raycast/script-commands',
    commands: [
      [
        'search an app in the App Store',
        'macappstore://ax.search.itunes.apple.com/WebObjects/MZSearch.woa/wa/search?q={query}',
        'query',
      ],
    ],
  },
  {
    bundleId: 'com.microsoft.teams2',
    docs: 'https://learn.microsoft.com/microsoftteams/platform/concepts/build-and-test/deep-link-teams',
    commands: [
      [
        'new message in Teams',
        'https://teams.microsoft.com/l/chat/0/0?users={users}&topicName={topic}&message={message}',
        'users (mail addresses with commas), topic? (for groups), message?',
        'prefill',
      ],
      [
        'plan a meeting in Teams',
        'https://teams.microsoft.com/l/meeting/new?subject={subject}&startTime={start}&endTime={end}&content={text}&attendees={attendees}',
        'subject?, start? (ISO 8601 with offset), end? (ISO 8601 with offset), text?, attendees? (mail addresses with commas)',
        'prefill',
      ],
      [
        'call in Teams',
        'https://teams.microsoft.com/l/call/0/0?users={users}&withVideo={video}',
        'users (mail addresses with commas), video? (true or false)',
        'prefill',
      ],
    ],
  },
  {
    bundleId: 'us.zoom.xos',
    docs: 'https://github.com/leits/MeetingBar',
    commands: [
      ['start a Zoom meeting', 'https://zoom.us/start/videomeeting', '', 'commits'],
      [
        'join a Zoom meeting',
        'zoommtg://zoom.us/join?confno={meeting}&pwd={password}',
        'meeting (digits), password?',
        'commits',
      ],
    ],
  },
  {
    bundleId: 'com.linear',
    docs: 'https://linear.app/docs/creating-issues',
    commands: [
      [
        'create a Linear issue',
        'https://linear.new?title={title}&description={description}&team={team}&priority={priority}&assignee={assignee}&label={label}&project={project}',
        'title?, description?, team?, priority? (Urgent or High or Medium or Low), assignee? (a name or me), label?, project?',
        'prefill',
      ],
    ],
  },
  {
    bundleId: 'md.obsidian',
    docs: 'https://help.obsidian.md/uri',
    commands: [
      ['open a note in Obsidian', 'obsidian://open?vault={vault}&file={file}', `${VAULT}, file?`],
      [
        'new note in Obsidian',
        'obsidian://new?vault={vault}&name={name}&content={text}',
        `${VAULT}, name, text?`,
        'creates',
      ],
      ["open today's note in Obsidian", 'obsidian://daily?vault={vault}', VAULT],
      [
        'add text to a note in Obsidian',
        'obsidian://new?vault={vault}&file={file}&content={text}&append',
        `${VAULT}, file (path in the vault), text`,
        'creates',
      ],
      ['search in Obsidian', 'obsidian://search?vault={vault}&query={query}', `${VAULT}, query?`],
      ['choose a vault in Obsidian', 'obsidian://choose-vault'],
    ],
  },
  {
    bundleId: 'com.culturedcode.ThingsMac',
    docs: 'https://culturedcode.com/things/help/url-scheme',
    commands: [
      [
        'new to-do in Things',
        'things:///add?title={title}&notes={notes}&when={when}&deadline={deadline}&tags={tags}&list={list}',
        'title, notes?, when? (today or tomorrow or evening or a date), deadline?, tags?, list?',
        'creates',
      ],
      ['show a list in Things', 'things:///show?id={list}', 'list (today or inbox or upcoming)'],
      ['search in Things', 'things:///search?query={query}', 'query?'],
      [
        'new project in Things',
        'things:///add-project?title={title}&notes={notes}&when={when}&area={area}',
        'title, notes?, when?, area?',
        'creates',
      ],
    ],
  },
  {
    bundleId: 'com.todoist.mac.Todoist',
    docs: 'https://zhensherlock.github.io/protocol-launcher/apps/todoist.html',
    commands: [
      [
        'new task in Todoist',
        'todoist://openquickadd?content={text}&description={description}',
        'text, description?',
        'prefill',
      ],
      ["show today's tasks in Todoist", 'todoist://today'],
      ['open the inbox of Todoist', 'todoist://inbox'],
      ['show the coming tasks in Todoist', 'todoist://upcoming'],
      ['search in Todoist', 'todoist://search?query={query}', 'query'],
    ],
  },
  {
    bundleId: 'com.microsoft.VSCode',
    docs: 'https://code.visualstudio.com/docs/configure/command-line',
    commands: [
      ['open a file at a line in VS Code', 'code -g {file}:{line}', 'file (whole path), line'],
      ['open a folder in a new window of VS Code', 'code -n {folder}', 'folder (whole path)'],
      [
        'compare two files in VS Code',
        'code --diff {first} {second}',
        'first (whole path), second (whole path)',
      ],
      [
        'show a setting of VS Code',
        'vscode://settings/{setting}',
        'setting (its id, such as editor.wordWrap)',
      ],
    ],
  },
  {
    bundleId: 'com.todesktop.230313mzl4w4u92',
    docs: 'https://cursor.com/docs/reference/deeplinks',
    commands: [
      ['give Cursor a prompt', 'cursor://anysphere.cursor-deeplink/prompt?text={text}', 'text', 'prefill'],
    ],
  },
  {
    bundleId: 'net.whatsapp.WhatsApp',
    docs: 'https://faq.whatsapp.com/general/26000030',
    commands: [
      [
        'new message in WhatsApp',
        'https://wa.me/{phone}?text={text}',
        'phone (international, digits only), text?',
        'prefill',
      ],
    ],
  },
  {
    bundleId: 'ru.keepcoder.Telegram',
    docs: 'https://core.telegram.org/api/links',
    commands: [
      ['new message in Telegram', 'tg://resolve?domain={username}&text={text}', 'username, text?', 'prefill'],
      [
        'new message to a phone number in Telegram',
        'tg://resolve?phone={phone}&text={text}',
        'phone (digits), text?',
        'prefill',
      ],
      ['share a link in Telegram', 'tg://msg_url?url={url}&text={text}', 'url, text?', 'prefill'],
    ],
  },
  {
    bundleId: 'com.anthropic.claudefordesktop',
    docs: 'https://support.claude.com/en/articles/14729294-open-claude-desktop-with-a-link',
    commands: [
      ['ask Claude', 'claude://claude.ai/new?q={prompt}', 'prompt', 'prefill'],
      [
        'new coding session in Claude',
        'claude://code/new?q={prompt}&folder={folder}',
        'prompt?, folder? (whole path)',
        'prefill',
      ],
    ],
  },
  {
    bundleId: 'net.shinyfrog.bear',
    docs: 'https://github.com/zhensherlock/protocol-launcher',
    commands: [
      [
        'new note in Bear',
        'bear://x-callback-url/create?title={title}&text={text}&tags={tags}',
        'title?, text?, tags?',
        'creates',
      ],
      ['open a note in Bear', 'bear://x-callback-url/open-note?title={title}', 'title'],
      ['search in Bear', 'bear://x-callback-url/search?term={query}', 'query'],
    ],
  },
  {
    bundleId: 'com.flexibits.fantastical2.mac',
    docs: 'https://github.com/zhensherlock/protocol-launcher',
    commands: [
      [
        'new event in Fantastical',
        'x-fantastical3://parse?sentence={text}',
        'text (such as: lunch with Ana tomorrow at 1)',
        'prefill',
      ],
      ['show a day in Fantastical', 'x-fantastical3://show?date={date}', 'date'],
    ],
  },
]
