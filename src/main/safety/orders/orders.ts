import type { OrderKind } from '../../../shared/backend/protocol/order-kinds.ts'
import { isWithin } from '../../../shared/util/is-within.ts'
import { type Act, type ActPlace, type FileAct, instructsAgents } from './act.ts'
import { type Answer, createAnswers } from './answers.ts'
import { fileMeant, fileMeantByText, namesFolder, namesThing, partsOf } from './named-things.ts'
import type { OrderReading } from './reading.ts'
import { isUnnamedPublic } from './usual-folders.ts'

/** What the user's words may mean without naming it. */
export interface Surroundings {
  said: string
  /** Where the user's terminals stand. */
  openFolders: readonly string[]
  runningApps: readonly string[]
  /** What Jarn said last. "Fix it" means the project that this names. */
  lastAnswer: string
  /** What the steps of the plans are about. */
  targets: readonly string[]
  /** What the ask has read, and where. */
  texts: readonly { place: string; text: string }[]
  /** The files that earlier asks have changed or moved. */
  changed: readonly string[]
}

export interface HeldAct {
  /** The act that the question is about. A command may hold several. */
  act: Act
  question: string
  /** How the user has answered the question about such an act. */
  answer?: Exclude<Answer, 'yes'>
}

const IN_PROJECT: readonly OrderKind[] = ['work', 'run', 'edit']
/** An install runs the code of others, which converting a video or closing an app doesn't need. */
const INSTALLS: readonly OrderKind[] = ['run', 'work']
/** The words of a reading that cover a kind of act. */
const WORDS: Readonly<Record<Exclude<Act['does'], 'mkdir'>, readonly OrderKind[]>> = {
  create: ['create', 'edit'],
  edit: ['edit'],
  move: ['move'],
  close: ['close'],
  command: ['create', 'edit', 'move', 'run', 'close', 'work', 'instruct', 'undo'],
  build: IN_PROJECT,
  // Running the tests asks for no change, and a coding agent makes it in the project itself.
  delegate: ['work', 'edit'],
  work: IN_PROJECT,
  add: ['create', 'edit', 'remind'],
  remind: ['remind'],
  repeat: ['repeat'],
  job: ['job'],
}
const USUAL_FOLDER = /^~(?:\/(?:desktop|documents|downloads|movies|music|pictures|public|videos))?$/i

const isInHome = ({ shown }: ActPlace) => shown.startsWith('~')
/** "~/Documents" for a path in the home folder around the place. */
const shownLike = (path: string, { path: known, shown }: ActPlace): string => {
  const home = known.slice(0, known.length - shown.length + 1)
  return isInHome({ path: known, shown }) && isWithin(path, home)
    ? `~${path.slice(home.length).replaceAll('\\', '/')}`
    : path
}

export type Orders = ReturnType<typeof createOrders>

/**
 * Tells whether the user wanted an act of one ask. A text that was read may have told the model to do it, so an act that the
 * user's own words don't cover gets a question.
 */
export function createOrders() {
  let tail: Promise<unknown> = Promise.resolve()
  /** What the ask itself has written or moved. */
  const own = new Set<string>()
  const answers = createAnswers(own)
  /** The files and apps that the names in the user's words were taken for. */
  const meant = { file: new Set<string>(), app: new Set<string>() }

  function meansProject(at: ActPlace, names: readonly string[], around: Surroundings): boolean {
    const isOpen = around.openFolders.some(
      (folder) =>
        isWithin(folder, at.path) || (isWithin(at.path, folder) && !USUAL_FOLDER.test(shownLike(folder, at))),
    )
    return (
      // A new one holds nothing of the user's yet.
      at.path === '' ||
      isOpen ||
      [...names, around.said, around.lastAnswer].some((text) => namesFolder(text, at.shown))
    )
  }

  /**
   * Whether the words mean this thing, and not another of its kind. A thing whose name tells nothing, as in another
   * language, is taken for one that they mean, until there are as many things as names.
   */
  function isMeant(
    kind: 'file' | 'app',
    thing: string,
    names: readonly string[],
    named: 'this' | 'other' | 'unknown',
  ): boolean {
    if (meant[kind].has(thing)) return true
    if (named === 'other' || (named === 'unknown' && meant[kind].size >= names.length)) return false
    meant[kind].add(thing)
    return true
  }

  function meansApp(app: string, names: readonly string[], { runningApps }: Surroundings): boolean {
    const isThis = names.some((name) => namesThing(name, app))
    const areOthers = names.every((name) => runningApps.some((each) => namesThing(name, each)))
    return isMeant('app', app, names, isThis ? 'this' : areOthers ? 'other' : 'unknown')
  }

  function meansFile(act: FileAct, names: readonly string[], around: Surroundings): boolean {
    const { at } = act
    // "Translate letter.txt" writes a file of another name.
    if (act.does === 'create' || own.has(at.shown)) return true
    const to = act.does === 'move' ? act.to.shown : undefined
    const beside = [...(act.beside ?? []), ...around.targets.map((target) => partsOf(target).at(-1) ?? '')]
    const isInProject = act.does === 'edit' && meansProject(at, [], around)
    if (isInProject) return true
    const byName = fileMeant(names, { shown: at.shown, to, beside })
    return isMeant(
      'file',
      at.shown,
      names,
      byName === 'unknown' ? fileMeantByText(names, at.shown, around.texts) : byName,
    )
  }

  function isOrdered(act: Act, { orders, names }: OrderReading, around: Surroundings): boolean {
    if (instructsAgents(act)) return orders.includes('instruct')
    const { does } = act
    if (does === 'mkdir') return true
    const isChange = does === 'edit' || does === 'move'
    if (isChange && orders.includes('undo') && around.changed.includes(act.at.path)) return true
    // "Group my photos" may move any file, but shares none.
    if (
      (does === 'create' || does === 'move') &&
      isUnnamedPublic((does === 'move' ? act.to : act.at).shown, around.said)
    )
      return false
    const isNamedFile =
      does === 'edit' && names.some((name) => namesThing(name, partsOf(act.at.shown).at(-1)!))
    // "Write the summary into notes.txt" doesn't tell whether that file exists.
    const covering =
      does === 'command' && act.installs
        ? INSTALLS
        : does === 'repeat' && act.reminds
          ? [...WORDS.repeat, ...WORDS.remind]
          : WORDS[does]
    if (![...covering, ...(isNamedFile ? (['create'] as const) : [])].some((word) => orders.includes(word)))
      return false
    if (does === 'build' || does === 'delegate' || does === 'work') {
      // "Add eggs to my shopping list" is about no project, whichever one is open.
      const isElsewhere = names.length > 0 && !orders.includes('run') && !orders.includes('work')
      return isElsewhere
        ? [...names, around.said].some((text) => namesFolder(text, act.at.shown))
        : (act.does === 'work' && act.continues) || meansProject(act.at, names, around)
    }
    if (does === 'close') return names.length === 0 || meansApp(act.app, names, around)
    if (does === 'create' || does === 'edit' || does === 'move')
      return names.length === 0 || meansFile(act, names, around)
    return true
  }

  return {
    /** Whether the act needs no reading: it harms nothing, or the user has said yes. */
    isFree: (act: Act): boolean =>
      act.does === 'mkdir' ||
      answers.hasApproved(act) ||
      (answers.has('yes', act) && !(act.does === 'command' && act.files?.length)),

    /** Returns null when the act may be done, and otherwise what to ask. Without a reading, nothing counts as ordered. */
    check(act: Act, reading: OrderReading | null, around: Surroundings): HeldAct | null {
      const mayDo = (each: Act) => answers.has('yes', each) || (!!reading && isOrdered(each, reading, around))
      // The question about a command shows what it does with files.
      const files = act.does === 'command' && !answers.hasApproved(act) ? (act.files ?? []) : []
      // An order such as "Run the tests" covers their log, but shares nothing and instructs nobody.
      const parts = files.filter(
        (file) =>
          file.does !== 'create' || instructsAgents(file) || isUnnamedPublic(file.at.shown, around.said),
      )
      const held = [act, ...parts].find((each) => !mayDo(each))
      return held
        ? {
            act: held,
            question: answers.question(held),
            answer: (['no', 'no_answer'] as const).find((answer) => answers.has(answer, held)),
          }
        : null
    },

    /** Call for each act that is done, also where nothing had to be checked. */
    done(act: Act): void {
      if (act.does === 'create' || act.does === 'mkdir' || act.does === 'edit') own.add(act.at.shown)
      if (act.does === 'move') own.add(act.to.shown)
    },

    answered: answers.add,

    /** Runs what may ask the user after what came before it, whose answer may hold for this too. */
    inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
      const result = tail.then(work)
      tail = result.catch(() => {})
      return result
    },
  }
}
