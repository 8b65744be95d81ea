/*
 * Gathers what pages mention of a tool's commands and merges it into one list. Each mention
 * carries the address of its page, which later becomes the source of the command and helps to
 * choose between topics of the same title. The merge takes shortcuts first, then menu paths, then
 * command lines, and earlier mentions win, so later ones only fill in what is missing. Names are
 * compared without case.
 */
import { ATLAS_CAPS } from '../../../../shared/atlas/caps.ts'
import type { AtlasCommand, AtlasTopic } from '../../../../shared/atlas/document.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { codeBlocks } from '../extract/applescript.ts'
import { CAPS } from '../extract/caps.ts'
import { type DocCliCommand, extractDocCliCommands } from '../extract/cli-commands.ts'
import { type CliFlag, parseCliHelp } from '../extract/cli-help.ts'
import { extractMenuPaths, type MenuPathMention } from '../extract/menu-paths.ts'
import type { ReadPage } from './docs-page.ts'
import type { ShortcutMention } from './shortcuts.ts'

/** What the pages of one tool mention, with the address of the page. */
export type Found<Mention> = Mention & { sourceUrl: string }

const DEFAULT_SUMMARY = 'Keyboard shortcut'
/**
 * The m flag lets the usage line stand anywhere in a help text, and the group takes the program:
 * "Usage: easel [options]" gives "easel".
 */
const HELP_USAGE = /^\s*usage:?\s+([a-z][\w-]*)/im

export const foundIn = <Mention extends object>(
  pages: readonly ReadPage[],
  extract: (page: ReadPage) => Mention[],
): Found<Mention>[] =>
  pages.flatMap((page) => extract(page).map((mention) => ({ ...mention, sourceUrl: page.url })))

/**
 * Missing parts leave no stray colon: a flag with a description gives "--scale: The size", one
 * without gives just "--scale".
 */
function flagText({ name, value, description }: CliFlag): string {
  const text = [value ? `${name} ${value}` : name, description].filter(Boolean).join(': ')
  return cutCharsSafe(text, ATLAS_CAPS.commandOption)
}

/** The program and the commands that a help text in a code block describes. */
function helpCommands(page: ReadPage): DocCliCommand[] {
  return page.sections.flatMap(({ heading, body }) =>
    codeBlocks(body).flatMap((code) => {
      const program = HELP_USAGE.exec(code)?.[1]
      // Code without a usage line isn't taken for help, since there would be no program to put
      // before the subcommands.
      if (!program) return []
      const { summary, flags, subcommands } = parseCliHelp(code)
      const commands = subcommands.map(({ name, args, description }) => ({
        command: [program, name, args].filter(Boolean).join(' '),
        description,
        flags: [],
        section: heading,
      }))
      return [{ command: program, description: summary, flags, section: heading }, ...commands]
    }),
  )
}

/** The command lines that have a section of their own or stand in a help text. */
export function cliCommandsOf(
  pages: readonly ReadPage[],
  toolNames: readonly string[],
): Found<DocCliCommand>[] {
  // Programs are gathered from all pages before any is searched, so a help text on one page lets
  // the headings of another be recognized as commands.
  const programs = pages.flatMap(({ text }) => HELP_USAGE.exec(text)?.[1] ?? [])
  const names = [...toolNames, ...programs]
  return foundIn(pages, (page) => [...extractDocCliCommands(page.sections, names), ...helpCommands(page)])
}

export const menuPathsOf = (pages: readonly ReadPage[]): Found<MenuPathMention>[] =>
  foundIn(pages, ({ sections }) => extractMenuPaths(sections))

interface CommandMentions {
  shortcuts: readonly Found<ShortcutMention>[]
  menuPaths: readonly Found<MenuPathMention>[]
  cliCommands: readonly Found<DocCliCommand>[]
}

/** Whether one path is the end of the other, which names the menu bar or the application too. */
function isSameMenu(one: readonly string[], other: readonly string[]): boolean {
  // The line break before each label makes only whole labels match: "Mask" isn't the end of "Add a
  // Mask", but "Layer > Add a Mask" is the end of "Easel > Layer > Add a Mask". Either path may be
  // the longer one, so both directions are tested.
  const [long, short] = [one, other].map((path) => `\n${path.join('\n')}`.toLowerCase())
  return long!.endsWith(short!) || short!.endsWith(long!)
}

/** One command for each name and menu, with its keys and its menu path when the pages have both. */
export function commandsOf(
  { shortcuts, menuPaths, cliCommands }: CommandMentions,
  topics: readonly AtlasTopic[],
): AtlasCommand[] {
  const commands = new Map<string, AtlasCommand>()
  const topicsByTitle = Map.groupBy(topics, ({ title }) => title.toLowerCase())

  function explanationOf(name: string, page: string): string | undefined {
    const fitting = topicsByTitle.get(name) ?? []
    // A title that occurs once explains the command from any page. When several topics share it,
    // only one from the command's own page will do.
    const topic = fitting.length === 1 ? fitting[0] : fitting.find(({ sourceUrl }) => sourceUrl === page)
    return topic?.summary
  }

  function add(command: AtlasCommand): void {
    // The dots that menus put after a name go first, so that "Export…" and "Export" meet under one
    // key. The key is made from the cut name, so names that differ only beyond the limit merge.
    const name = cutCharsSafe(command.name.replace(/(?:…|\.\.\.)$/, ''), ATLAS_CAPS.commandName)
    const { menuPath, sourceUrl } = command
    let key = name.toLowerCase()
    const explanation = explanationOf(key, sourceUrl)
    const namesake = commands.get(key)?.menuPath
    // With "Image > Crop to Selection" held under the plain name, "Layer > Crop to Selection" gets
    // its whole path as key. A held command without a menu path isn't a conflict and simply gains
    // one.
    if (menuPath && namesake && !isSameMenu(menuPath, namesake)) key = menuPath.join('\n').toLowerCase()
    const held = commands.get(key)
    const summary = cutCharsSafe(held?.summary ?? explanation ?? command.summary, CAPS.summary)
    // What is held overrides the new mention, so the first keys and address stay, while a field
    // that only the new one has is added.
    commands.set(key, { ...command, ...held, name: held?.name ?? name, summary })
  }

  // Shortcuts go first because their names and addresses are to be kept when a menu path or
  // command line has the same name.
  for (const { action, keys, section, sourceUrl } of shortcuts) {
    if (keys) add({ name: action, summary: section || DEFAULT_SUMMARY, keys, sourceUrl })
  }
  for (const { path, context, sourceUrl } of menuPaths)
    add({ name: path.at(-1)!, summary: context || path.join(' > '), menuPath: path, sourceUrl })
  for (const { command, description, flags, section, sourceUrl } of cliCommands) {
    // The list is cut before the flags are turned into text, so the first flags on the page are
    // the ones that stay.
    const options = flags.slice(0, ATLAS_CAPS.commandOptions).map(flagText)
    add({ name: command, summary: description || section || command, syntax: command, options, sourceUrl })
  }
  return [...commands.values()]
}
