/*
 * Interprets one typed line at a time on the home folder's file tree and returns the output as
 * text. `run` has `parse` split the line into words and a redirect, looks up the command, and then
 * returns what it printed or writes that to the target file. Commands report failure by throwing,
 * and `run` turns the error into a printed line. The current folder is the only state kept between
 * lines.
 */
import { type FileTree, nameOf } from './file-tree.ts'

interface ShellDeps {
  files: FileTree
  /** "open" hands over an address, or the path of a file or folder. */
  open(what: string): void
  now?: () => Date
}

/**
 * Returns the text to print, with its line end, or undefined when there is none.
 */
type Command = (args: string[]) => string | undefined

/** The practice terminal's shell: a handful of commands, quotes, and ">" and ">>" into files. */
export function createShell({ files, open, now = () => new Date() }: ShellDeps) {
  // Only `cd` changes this, and `at` reads it on each call, so paths follow the folder of the
  // moment.
  let folder = files.home
  const at = (typed: string) => files.resolve(typed, folder)
  /** As "cp" and "mv" take it: an existing folder receives the entry under its own name. */
  const into = (typed: string, source: string) => {
    const path = at(typed)
    // In "Letters", the target of "mv Hello.txt .." is the home folder, which exists, so the path
    // becomes the home's "Hello.txt".
    return files.disk.find(path)?.kind === 'folder' ? `${path}/${nameOf(source)}` : path
  }
  const two = ([from, to]: string[]): [string, string] => {
    if (!from || !to) throw new Error('two names are needed')
    return [at(from), into(to, at(from))]
  }

  const commands: Record<string, Command> = {
    cat: (args) => args.map((name) => files.disk.read(at(name))).join(''),
    cd: ([to = '~']) => {
      // The check comes before the assignment, so a failed `cd` leaves the current folder as it
      // was.
      if (files.get(at(to)).kind !== 'folder') throw new Error('Not a directory')
      folder = at(to)
      return undefined
    },
    cp: (args) => {
      const [from, to] = two(args)
      if (files.get(from).kind === 'folder') throw new Error('Is a directory')
      files.disk.copy(from, to)
      return undefined
    },
    date: () => `${now().toString()}\n`,
    echo: (args) => `${args.join(' ')}\n`,
    // "clear" is added by hand because it has no entry in `commands`.
    help: () => `${Object.keys(commands).join('  ')}  clear\n`,
    ls: (args) => {
      const all = args.includes('-a')
      // The first word without a dash is the path. Further ones are ignored.
      const path = at(args.find((word) => !word.startsWith('-')) ?? '.')
      const entry = files.get(path)
      if (entry.kind === 'file') return `${nameOf(path)}\n`
      const names = files.disk
        .list(path)
        .map(({ name }) => name)
        .filter((name) => all || !name.startsWith('.'))
        .sort()
      return names.map((name) => `${name}\n`).join('')
    },
    mkdir: (args) => {
      for (const name of args) files.disk.makeFolder(at(name))
      return undefined
    },
    mv: (args) => {
      const [from, to] = two(args)
      files.disk.move(from, to)
      return undefined
    },
    open: ([what]) => {
      if (!what) throw new Error('a file or an address is needed')
      if (/^[a-z][\w.+-]*:/i.test(what)) open(what)
      else {
        files.get(at(what))
        open(at(what))
      }
      return undefined
    },
    pwd: () => `${folder}\n`,
    rm: (args) => {
      const names = args.filter((word) => !word.startsWith('-'))
      for (const name of names) {
        // "-r", "-R" and "-rf" all count, wherever they stand in the line.
        const recursive = args.some((word) => /^-\w*r/i.test(word))
        if (files.get(at(name)).kind === 'folder' && !recursive) throw new Error('Is a directory')
        // Names are removed one by one, so an error at a later name does not bring back the
        // earlier ones.
        files.disk.remove(at(name))
      }
      return undefined
    },
    touch: (args) => {
      // An existing file is skipped, as writing to it would empty it.
      for (const name of args) if (!files.disk.find(at(name))) files.disk.write(at(name), '')
      return undefined
    },
    whoami: () => `${nameOf(files.home)}\n`,
  }

  return {
    folder: () => folder,
    /** Runs one line and returns its output. */
    run(line: string): string {
      const { words, target, append } = parse(line)
      const [name, ...args] = words
      if (!name) return ''
      // A plain lookup would find inherited members such as "constructor" and take them for
      // commands.
      const command = Object.hasOwn(commands, name) ? commands[name] : undefined
      if (!command) return `command not found: ${name}\n`
      try {
        const printed = command(args) ?? ''
        if (target === undefined) return printed
        // The command has already run by now, so one that fails leaves the target untouched. With
        // ">>" and no such file yet, the text starts empty.
        const before = append && files.disk.find(at(target)) ? files.disk.read(at(target)) : ''
        files.disk.write(at(target), before + printed)
        return ''
      } catch (error) {
        return `${name}: ${(error as Error).message}\n`
      }
    },
  }
}

/**
 * `echo "Dear all" > Letters/Hello.txt` gives the words "echo" and "Dear all", the target
 * "Letters/Hello.txt" and no append.
 */
function parse(line: string) {
  const words: string[] = []
  let target: string | undefined
  let redirect: string | undefined
  // Quoted, escaped and plain parts that touch form one piece, so `My\ plan.txt` stays a single
  // word. Spaces match nothing and so separate the pieces.
  for (const [piece] of line.matchAll(/>>?|(?:"[^"]*"|'[^']*'|\\.|[^\s>"'\\])+/g)) {
    // A quoted ">" begins with its quote and therefore remains a word.
    if (piece.startsWith('>')) redirect = piece
    else {
      const word = piece.replace(
        /"([^"]*)"|'([^']*)'|\\(.)/g,
        (_, double, single, one) => double ?? single ?? one,
      )
      // Only the first word after the redirect is the target. Later ones are arguments again.
      if (redirect && target === undefined) target = word
      else words.push(word)
    }
  }
  return { words, target, append: redirect === '>>' }
}
