/*
 * Describes as plain data the work services that a user can connect: where each is reached, how
 * its sign-in goes, which scopes reading and writing ask for, and which words in an ask point to
 * it. Four lists hand their rows to inGroup under a group key, and the last line joins them into
 * the one list that is exported. No service is called from here. An id in use must keep its
 * spelling, because stored connections name their service by it and servicesNamedIn reports it for
 * a mention.
 */
import { inGroup } from './row.ts'

/**
 * The keys of `everyday` are in lower case because judge() in named-services.ts looks them up by
 * the lower-case name. In a phrase, _ stands where the name does. "Plot a linear regression" fits
 * "_ regression", so it is no mention of Linear, while "my Linear issues" fits no phrase and
 * counts as used, because "issues" follows. The phrases are tested before the words around the
 * name, so a broad one such as "on _" also drops "the board on Monday". The tool in `listRead`
 * carries the service's id in front, linear_list_issues, whereas `hot` has the bare list_issues.
 */
const PLANNING = inGroup('planning', [
  {
    id: 'linear',
    name: 'Linear',
    everyday: {
      linear:
        '_ order, _ time, _ algebra, _ regression, _ scale, _ equation, _ function, _ motion, _ fashion, _ progression, _ feet, _ feed',
    },
    creates: 'issue, ticket, bug, task',
    endpoint: 'https://mcp.linear.app/mcp',
    readOnlyEndpoint: 'https://mcp.linear.app/mcp/readonly',
    scopeSets: { read: ['read'], write: ['write'] },
    hot: 'list_issues get_issue list_projects save_issue save_comment',
    topics: 'issue, ticket, bug, cycle, sprint, project, backlog, roadmap',
    listRead: {
      tool: 'linear_list_issues',
      nouns: ['issue', 'ticket'],
      pageSize: 100,
      mine: { assignee: 'me' },
    },
  },
  {
    id: 'atlassian',
    name: 'Jira and Confluence',
    creates: 'ticket, issue, bug, task, story, epic',
    endpoint: 'https://mcp.atlassian.com/v1/mcp/authv2',
    hot: 'getaccessibleatlassianresources searchjiraissuesusingjql getjiraissue searchconfluenceusingcql createjiraissue',
    topics: 'ticket, issue, sprint, epic, backlog, page, space',
    names: 'Jira, Confluence, Atlassian',
  },
  {
    id: 'asana',
    name: 'Asana',
    endpoint: 'https://mcp.asana.com/v2/mcp',
    authModes: ['registered'],
    tokenExchange: 'jarn-edge',
    hot: 'get_my_tasks search_tasks get_task',
    topics: 'task, project, portfolio, goal, section, assignee',
  },
  {
    id: 'monday',
    name: 'monday.com',
    everyday: {
      monday:
        'on _, by _, from _, until _, till _, since _, next _, last _, this _, every _, before _, after _, for _, to _, _ morning, _ mornings, _ afternoon, _ evening, _ night, _ noon, _ at, _ next',
    },
    sites: 'wkf',
    endpoint: 'https://mcp.monday.com/mcp',
    hot: 'search get_board_info get_board_items_page create_item',
    topics: 'board, item, task, column, workspace, sprint, doc',
  },
  {
    id: 'todoist',
    name: 'Todoist',
    sites: 'todoist.com',
    endpoint: 'https://ai.todoist.net/mcp',
    hot: 'get_overview find_tasks find_tasks_by_date add_tasks complete_tasks',
    topics: 'task, todo, to-do, project, label, due, inbox, reminder',
  },
  {
    id: 'clickup',
    name: 'ClickUp',
    creates: 'task, list, doc, subtask',
    endpoint: 'https://mcp.clickup.com/mcp',
    awaitingVendorAllowlist: true,
    topics: 'task, list, space, doc, folder, sprint, goal',
  },
  {
    id: 'miro',
    name: 'Miro',
    endpoint: 'https://mcp.miro.com/',
    hot: 'board_search_boards context_get',
    topics: 'board, sticky note, diagram, frame, whiteboard',
  },
])

/**
 * The word "google" alone does not lead to the Docs and Sheets row, although it is the id:
 * NO_NAMES in named-services.ts skips it, so an ask needs a longer name. That row and Google Drive
 * both list google.com under `sites`, as do the two Google rows of the mail group, so a site does
 * not settle which service is meant. With `tokenExchange` set, codes and refresh tokens go through
 * the backend that holds the client secret. Bare tool names such as "search" and "fetch" recur in
 * other rows and mean something only together with their service.
 */
const DOCUMENTS = inGroup('documents', [
  {
    id: 'notion',
    name: 'Notion',
    everyday: { notion: 'the _, a _, this _, that _, any _, _ of, _ that' },
    creates: 'page, doc, document, note',
    sites: 'notion.so',
    endpoint: 'https://mcp.notion.com/mcp',
    hot: 'search fetch create_pages update_page',
    topics: 'page, doc, note, wiki, database, workspace',
    searchRead: {
      tool: 'notion_search',
      query: 'query',
      noun: 'page',
      nouns: ['page', 'doc', 'document', 'note', 'wiki'],
    },
  },
  {
    id: 'google',
    name: 'Google Docs and Sheets',
    creates: 'doc, document',
    sites: 'google.com',
    endpoint: 'https://docs.googleapis.com',
    authModes: ['registered'],
    tokenExchange: 'jarn-edge',
    authServer: 'https://accounts.google.com',
    scopeSets: {
      read: [
        'https://www.googleapis.com/auth/documents.readonly',
        'https://www.googleapis.com/auth/spreadsheets.readonly',
      ],
      write: ['https://www.googleapis.com/auth/documents', 'https://www.googleapis.com/auth/spreadsheets'],
    },
    hot: 'read_doc read_sheet create_doc',
    topics: 'document, doc, spreadsheet, sheet',
    names: 'Google Docs, Google Sheets, google doc, google sheet, google document, google spreadsheet',
  },
  {
    id: 'googledrive',
    name: 'Google Drive',
    sites: 'google.com, gmail.com',
    endpoint: 'https://drivemcp.googleapis.com/mcp/v1',
    authModes: ['registered'],
    scopeSets: {
      read: ['https://www.googleapis.com/auth/drive.readonly'],
      write: ['https://www.googleapis.com/auth/drive.file'],
    },
    hot: 'search_files read_file_content list_recent_files',
    topics: 'file, folder, drive, document, spreadsheet',
  },
  {
    id: 'dropbox',
    name: 'Dropbox',
    endpoint: 'https://mcp.dropbox.com/mcp',
    hot: 'list_folder fetch',
    topics: 'file, folder, shared link, photo, pdf',
  },
  {
    id: 'box',
    name: 'Box',
    everyday: {
      box: 'the _, a _, this _, text _, check _, search _, dialog _, inbox _, _ plot, _ office, _ score, _ set',
    },
    endpoint: 'https://mcp.box.com',
    authModes: ['registered'],
    hot: 'search_files_keyword get_file_content',
    topics: 'file, folder, document, shared link',
  },
])

/**
 * Slack's read scopes are one text split at runs of white space, so a line break with its
 * indentation counts as a single separator and the result is 17 scopes. The text must begin and
 * end with a scope: a space or line break at either end would add an empty string to the list.
 */
const TALK = inGroup('talk', [
  {
    id: 'slack',
    name: 'Slack',
    endpoint: 'https://mcp.slack.com/mcp',
    authModes: ['registered'],
    userScopes: true,
    scopeSets: {
      read: `search:read.public search:read.private search:read.im search:read.mpim search:read.files
        search:read.users channels:history groups:history im:history mpim:history channels:read groups:read im:read
        mpim:read users:read files:read canvases:read`.split(/\s+/),
      write: ['chat:write', 'canvases:write', 'reactions:write', 'channels:write'],
    },
    hot: 'search_public search_channels read_channel read_thread send_message',
    topics: 'message, channel, thread, dm, mention, canvas',
  },
  {
    id: 'granola',
    name: 'Granola',
    endpoint: 'https://mcp.granola.ai/mcp',
    hot: 'list_meetings search_meetings get_meetings get_meeting_transcript',
    topics: 'meeting, notes, transcript, call',
  },
  {
    id: 'fireflies',
    name: 'Fireflies',
    endpoint: 'https://api.fireflies.ai/mcp',
    hot: 'search get_transcripts get_summary',
    topics: 'meeting, transcript, call, notes',
  },
])

/**
 * Microsoft's row covers several products, so its everyday phrases are kept per product name: "the
 * outlook for tomorrow" fits "_ for" and "teams of four" fits "_ of", and neither names the
 * service. Its endpoint is the Graph REST API, which `rest` marks. The scope offline_access reads
 * nothing itself, but without it Microsoft's sign-in issues no refresh token, and the user would
 * have to sign in again once the access token runs out.
 */
const MAIL = inGroup('mail', [
  {
    id: 'gmail',
    name: 'Gmail',
    sites: 'google.com, gmail.com',
    endpoint: 'https://gmailmcp.googleapis.com/mcp/v1',
    authModes: ['registered'],
    scopeSets: {
      read: ['https://www.googleapis.com/auth/gmail.readonly'],
      write: ['https://www.googleapis.com/auth/gmail.compose'],
    },
    hot: 'search_threads get_thread create_draft',
    topics: 'mail, email, inbox, thread, draft, label',
  },
  {
    id: 'googlecalendar',
    name: 'Google Calendar',
    sites: 'google.com, gmail.com',
    endpoint: 'https://calendarmcp.googleapis.com/mcp/v1',
    authModes: ['registered'],
    scopeSets: {
      read: [
        'https://www.googleapis.com/auth/calendar.calendarlist.readonly',
        'https://www.googleapis.com/auth/calendar.events.freebusy',
        'https://www.googleapis.com/auth/calendar.events.readonly',
      ],
      write: [],
    },
    hot: 'list_events search_events suggest_time create_event',
    topics: 'calendar, event, meeting, appointment, schedule',
  },
  {
    id: 'microsoft',
    name: 'Microsoft 365',
    everyday: { outlook: '_ for, _ on, _ is', teams: '_ of, _ are' },
    creates: 'draft, email, e-mail',
    sites: 'outlook.com',
    endpoint: 'https://graph.microsoft.com/v1.0',
    authModes: ['registered'],
    rest: { kind: 'msgraph' },
    scopeSets: {
      read: ['offline_access', 'User.Read', 'Mail.Read', 'Chat.Read', 'Files.Read'],
      write: ['Mail.ReadWrite', 'ChatMessage.Send'],
    },
    hot: 'outlook_search_mail outlook_read_mail teams_list_chats onedrive_search_files outlook_create_draft',
    searchRead: {
      tool: 'microsoft_onedrive_search_files',
      query: 'query',
      noun: 'file',
      pageSizeArg: 'top',
      place: 'onedrive',
      nouns: ['file', 'document', 'doc', 'spreadsheet', 'folder', 'pdf', 'presentation', 'deck'],
    },
    topics: 'mail, email, inbox, chat, file, onedrive',
    names: 'Outlook, Teams, OneDrive, Microsoft',
  },
])

/**
 * The order follows the group titles in groups.ts, mail, documents, planning and talk, and not the
 * order of the lists above. A new list has to be added here too, or its services stay out of the
 * catalog.
 */
export const WORK = [...MAIL, ...DOCUMENTS, ...PLANNING, ...TALK]
