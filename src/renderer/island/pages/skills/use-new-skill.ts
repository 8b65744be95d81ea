/*
 * Takes a skill from a picked file, a dropped file or the composer's text, stores it, and hands
 * the stored skill to the list. The three ways in go through `run`, which admits one piece of work
 * at a time and turns its result into the error line. Text that already looks like a skill file is
 * saved as it is; other text goes to the builder, whose answer has to pass the same check before
 * it is stored. Steps report a failure by returning a sentence, and an empty string means success.
 */
import { useRef, useState } from 'react'
import type { SkillError } from '../../../../shared/ipc/skills.ts'
import { trackTyped } from '../../../shared/analytics/track.ts'
import {
  buildErrorCopy,
  buildSkillPrompt,
  looksLikeSkillFile,
  parseSkillMd,
  SKILL_TEXT_MAX,
  UNTITLED_SKILL,
} from './skill-file.ts'
import type { SkillList } from './use-skill-list.ts'

interface BuildProgress {
  phase: 'reading' | 'writing' | 'saving'
  /** What the builder settled so far. */
  thoughts: string[]
}

/**
 * Being signed out gets its own sentence, since trying again would not help; the other errors
 * share the caller's.
 */
const saveFailure = (error: SkillError, otherwise: string) =>
  error === 'signed-out' ? 'Sign in first so the skill can be saved to your account.' : otherwise

/** Adds skills from files and from the composer, one at a time. `error` says why the last one was not added. */
export function useNewSkill({ add }: Pick<SkillList, 'add'>) {
  const [text, setText] = useState('')
  const [isOpen, setIsOpen] = useState(false)
  const [error, setError] = useState('')
  const [isBusy, setIsBusy] = useState(false)
  // Set during a build from a description. Uploads and drops leave it null.
  const [progress, setProgress] = useState<BuildProgress | null>(null)
  /** The state changes only after the event that a second press belongs to. */
  const isRunning = useRef(false)

  /** `work` returns the error line, which is empty when all went well. */
  async function run(work: () => Promise<string>, failure: string): Promise<void> {
    // A call made while another runs is dropped, not queued.
    if (isRunning.current) return
    isRunning.current = true
    setIsBusy(true)
    setError('')
    // A rejection becomes the `failure` sentence here, so the lines below still run and the hook
    // does not stay busy.
    setError(await work().catch(() => failure))
    isRunning.current = false
    setIsBusy(false)
    setProgress(null)
  }

  async function saveUploaded(fileName: string, written: string): Promise<string> {
    // Cutting comes before trimming, so the content can end up shorter than the limit but not
    // longer.
    const content = written.slice(0, SKILL_TEXT_MAX).trim()
    if (!content) return 'That file looks empty.'
    trackTyped('skill_uploaded')
    // Takes off the last extension: 'notes.v2.md' gives 'notes.v2', and '.md' leaves nothing,
    // which is why the name below has a second fallback. 'Pasted skill' has no dot and stays
    // whole.
    const fallback = fileName.replace(/\.[^.]*$/, '')
    const { name, description } = parseSkillMd(content, fallback)
    const reply = await window.jarn.createSkill({
      name: name === UNTITLED_SKILL ? fallback || name : name,
      description,
      content,
    })
    if (!reply.ok) return saveFailure(reply.error, 'Could not save that skill file. Try again.')
    add(reply.skill)
    return ''
  }

  async function buildSkill(request: string): Promise<string> {
    // Leaving out `thoughts` keeps those of the phase before, so the list does not blink empty
    // between phases.
    const enter = (phase: BuildProgress['phase'], thoughts?: string[]) =>
      setProgress((current) => ({ phase, thoughts: thoughts ?? current?.thoughts ?? [] }))
    enter('reading', [])
    trackTyped('skill_build_started')
    let reply = await window.jarn.buildSkill({ description: buildSkillPrompt(request) })
    // A question from the builder is not put to the user. The same build is told once to finish
    // with what it has.
    if (reply.ok && reply.action === 'ask' && reply.buildId) {
      enter('writing', reply.thoughts)
      reply = await window.jarn.buildSkill({ buildId: reply.buildId, finalize: true })
    }
    if (!reply.ok) return buildErrorCopy(reply.error)
    const content = reply.skill?.content.trim() ?? ''
    // Also catches a builder that asks again after being told to finish, and an answer without a
    // skill, whose content is empty here.
    if (reply.action !== 'finalize' || !looksLikeSkillFile(content))
      return 'That came back as a note, not a skill file. Try describing the skill again.'
    enter('saving', reply.thoughts)
    const read = parseSkillMd(content, request)
    const stored = await window.jarn.createSkill({
      name: reply.skill?.name || read.name,
      description: reply.skill?.description || read.description,
      content,
    })
    if (!stored.ok) return saveFailure(stored.error, 'Built the skill but saving failed. Try again.')
    add(stored.skill)
    return ''
  }

  return {
    text,
    setText,
    isOpen,
    setIsOpen,
    error,
    isBusy,
    progress,

    upload: () =>
      run(async () => {
        // Closing the picker without a file counts as success, so no error shows.
        const file = await window.jarn.pickSkillFile()
        return file ? saveUploaded(file.name, file.content) : ''
      }, 'Could not read that file. Try again.'),

    drop: (file: File) =>
      run(async () => {
        // Case does not matter: 'NOTES.MD' passes and 'notes.pdf' is refused before it is read.
        if (!/\.(?:md|markdown|txt)$/i.test(file.name)) return 'Skill files are .md or .txt.'
        return saveUploaded(file.name, await file.text())
      }, 'Could not read that file. Try again.'),

    /** Stores a skill file, or has one written from a description. The text stays until the skill is stored. */
    async build(): Promise<void> {
      const written = text.trim()
      if (!written) return
      await run(
        async () => {
          const failure = looksLikeSkillFile(written)
            ? await saveUploaded('Pasted skill', written)
            : await buildSkill(written)
          // Returning here leaves the text and the open composer as they are for another try.
          if (failure) return failure
          setText('')
          setIsOpen(false)
          return ''
        },
        looksLikeSkillFile(written)
          ? 'Could not save that skill file. Try again.'
          : 'Could not build that skill right now. Try again in a moment.',
      )
    },
  }
}
