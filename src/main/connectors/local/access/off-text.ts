/** The panes of System Settings, by access. */
const SETTINGS_PANE = new Map([
  ['calendar', { name: 'Calendar', pane: 'Calendars' }],
  ['reminders', { name: 'Reminders', pane: 'Reminders' }],
  ['contacts', { name: 'Contacts', pane: 'Contacts' }],
])

/** The apps that Jarn may be allowed to control. */
const AUTOMATION_LABEL = new Map([
  ['notes', 'Notes'],
  ['messages', 'Messages'],
  ['mail', 'Mail'],
  ['music', 'Music'],
  ['spotify', 'Spotify'],
])

/** The name of an app whose control the user allows, or "That app". */
export const automationLabel = (kind: string): string => AUTOMATION_LABEL.get(kind) ?? 'That app'

/** The line to say when macOS doesn't let Jarn have one kind of access. */
export function accessOffText(kind: string): string {
  const setting = SETTINGS_PANE.get(kind)
  if (setting)
    return `${setting.name} access is off. You can turn it on in System Settings, Privacy, ${setting.pane}.`
  if (kind === 'full_disk_access')
    return "Jarn can't read Messages yet. Allow Full Disk Access for Jarn in System Settings, Privacy and Security."
  if (kind === 'obsidian')
    return 'No Obsidian vault is set up. Open a vault in Obsidian once, or pick a vault folder when you turn this source on.'
  return `${automationLabel(kind)} access is off. You can turn it on in System Settings, Privacy and Security, Automation, under Jarn.`
}
