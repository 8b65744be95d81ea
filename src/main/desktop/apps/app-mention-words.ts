// These patterns match a lower-case line with single spaces between its words and at both ends.

/** The line refers to the screen, so an app that it takes something from is not the one to work in. */
export const DEICTIC_SURFACE_RE =
  / (?:this|these|here|(?:that|current) (?:chat|dialog|document|email|field|form|message|page|screen|site|tab|thread|window)|on (?:my|the) screen) /

/** The line tells an app to do something. */
export const TOOL_VERB_RE =
  / (?:activate|bring up|go (?:back )?to|launch|open|open up|pull up|reopen|start|switch (?:back )?to|use|using) /

/** What comes before an app that something is only taken from. */
export const SOURCE_LEAD_RE =
  / (?:according to|as in|based on|from|like in|out of|with what s in) (?:(?:my|our|the) )?$/
export const POSSESSIVE_SOURCE_LEAD_RE = / (?:her|his|my|our|their) $/

/** What comes before an app that the user does not want, as in "not Chrome, Safari". */
export const REFUSED_LEAD_RE =
  /(?<! why) (?:not|instead of|rather than|without|switch(?:ing)? (?:over )?from|(?:don t|dont|do not|never|stop) (?:open|launch|start|use|using))(?: (?:in|on|to|with))?(?: the)? $/

/** Words that follow the name of a command-line tool, as in "docker compose". */
export const CLI_PRODUCT_AFTER_RE = /^(?:api|cli|code|command line|compose|sdk)\b/

/** Words between "open" and the app's name. */
export const APP_FILLER_RE = / (?:apple|just|microsoft|my|now|quickly) $/
export const APP_LEAD_RE =
  / (?:close|hide|in|inside|into|launch|maximi[sz]e|minimi[sz]e|open|quit|reopen|restart|start|use|using|via|(?:bring|open|pull) up|(?:back|go|jump|over|return|switch) to|(?:add|copy|export|move|paste|put|save|write)(?: [^ ]+){1,12} to|(?:call|join|meet|message|post|reply|send|talk|tell)(?: [^ ]+){0,12} on) $/

/** Before a common word, these form the name of something else, such as a website. */
export const QUALIFIERS: ReadonlySet<string> = new Set([
  'amazon',
  'android',
  'discord',
  'facebook',
  'github',
  'gmail',
  'google',
  'instagram',
  'linkedin',
  'meeting',
  'proton',
  'release',
  'sticky',
  'telegram',
  'web',
  'whatsapp',
  'yahoo',
  'youtube',
])

/**
 * Other names for apps. A running app may have a different name than the installed one, and its running name
 * wins. Those entries come first, so that the later aliases resolve to it too.
 */
export const APP_ALIASES: Record<string, string> = {
  iterm: 'iterm2',
  'visual studio code': 'code',
  brave: 'brave browser',
  chrome: 'google chrome',
  edge: 'microsoft edge',
  excel: 'microsoft excel',
  iterm2: 'iterm',
  onenote: 'microsoft onenote',
  outlook: 'microsoft outlook',
  powerpoint: 'microsoft powerpoint',
  settings: 'system settings',
  'system preferences': 'system settings',
  teams: 'microsoft teams',
  'vs code': 'visual studio code',
  vscode: 'visual studio code',
  word: 'microsoft word',
  zoom: 'zoom us',
}
