/*
 * Copies the saved standing rules and the answer style from the page's stores into React state,
 * and offers the actions that change them. Adding and editing first pass the text through checked.
 * These and the other actions then go through run, which lets one write through at a time, shows
 * its status line and calls read afterwards. The lists in state are therefore copies that follow
 * the stores, and no action patches them by hand.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { MemoryDraft, MemoryItem } from '../../../../../shared/memory/item.ts'
import { cleanLearnedRule, RULE_CLAIM_PREFIX, ruleClaimKey } from '../../../../../shared/memory/learned.ts'
import { looksSecret } from '../../../../../shared/memory/looks-secret.ts'
import type { Dimension, StylePref } from '../../../../shared/answer-style/preferences.ts'
import { usePageData } from '../../page-data.ts'
import { dashToaster } from '../../toaster.ts'

const REFUSED_SECRET = 'Secrets and keys cannot be saved as rules.'
const REFUSED_RULE = 'Write a short rule (8 to 160 characters, not a question or safety bypass).'

/**
 * A rule is stored as a pinned preference with no stale date. New and edited rules share these
 * fixed fields and differ in what rest brings.
 */
const ruleDraft = (text: string, rest: Pick<MemoryDraft, 'sourceLabel' | 'claimKey' | 'supersedesId'>) => ({
  kind: 'preference' as const,
  text,
  entities: {},
  source: 'explicit' as const,
  pinned: true,
  staleAt: null,
  ...rest,
})

/** Also the paused ones. An edited rule leaves its old text behind as superseded. */
const isRule = ({ kind, claimKey, supersededBy }: MemoryItem): boolean =>
  kind === 'preference' && claimKey?.startsWith(RULE_CLAIM_PREFIX) === true && !supersededBy

/** The standing rules, the answer style, and what the section does with them. */
export function useRules(enabled: boolean) {
  const { memory, style } = usePageData()
  const [rules, setRules] = useState<MemoryItem[]>([])
  const [styles, setStyles] = useState<StylePref[]>([])
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState('')
  const [draft, setDraft] = useState('')
  const [edit, setEdit] = useState<{ id: string; text: string } | null>(null)
  /** The state changes only after the event that a second press belongs to. */
  const isWriting = useRef(false)

  // useCallback keeps this function the same while the stores stay the same. Otherwise both
  // effects below would run after every render, and their state updates would cause the next one.
  const read = useCallback(() => {
    setRules(memory.readMemoryRaw().filter(isRule))
    setStyles(style.durableRows())
  }, [memory, style])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the memory switch hides the answer style
  useEffect(() => void memory.memoryReady().then(read), [memory, read, enabled])
  // The zero-delay timer lets the code that announces the wipe finish before the lists are read.
  // What onMemoryWiped returns goes to React as the cleanup.
  useEffect(() => memory.onMemoryWiped(() => setTimeout(read)), [memory, read])

  /** Runs one write at a time. `write` returns the status line, which is empty when a toast says it. */
  async function run(write: () => Promise<string>): Promise<void> {
    if (isWriting.current) return
    isWriting.current = true
    setBusy(true)
    setNote('')
    // A rejected write becomes a status line here, so the lines below still run. Without the
    // catch, isWriting would stay true and later writes would return at the first check.
    setNote(await write().catch(() => 'Could not reach the memory.'))
    isWriting.current = false
    setBusy(false)
    read()
  }

  /** Returns the cleaned rule, or says why it is refused. */
  function checked(text: string): string | null {
    // Disabled memory, a write under way and blank text end here without a message, so the status
    // of a running write is not overwritten.
    if (!enabled || isWriting.current || !text.trim()) return null
    const rule = looksSecret(text) ? null : cleanLearnedRule(text.trim())
    if (!rule) setNote(looksSecret(text) ? REFUSED_SECRET : REFUSED_RULE)
    return rule
  }

  async function addRule(): Promise<void> {
    const text = checked(draft)
    if (!text) return
    await run(async () => {
      const claim = { sourceLabel: 'You added this standing rule', claimKey: ruleClaimKey(text) }
      if (!(await memory.rememberDurably(ruleDraft(text, claim))))
        return 'Could not save that rule right now.'
      setDraft('')
      dashToaster.success('Rule saved.')
      return ''
    })
  }

  async function saveEdit({ id, claimKey }: MemoryItem): Promise<void> {
    const text = checked(edit?.text ?? '')
    if (!text) return
    await run(async () => {
      // supersedesId names the item that is replaced. The old claim key is carried over, so the
      // rule keeps its key although its words change.
      const claim = { claimKey: claimKey ?? ruleClaimKey(text), supersedesId: id }
      const item = ruleDraft(text, { sourceLabel: 'You edited this standing rule', ...claim })
      if (!(await memory.rememberDurably(item))) return 'Could not update that rule right now.'
      setEdit(null)
      dashToaster.success('Rule updated.')
      return ''
    })
  }

  async function toggleRule(id: string, active: boolean): Promise<void> {
    if (!enabled) return
    await run(async () => {
      memory.rewriteMemory((item) => {
        if (item.id !== id) return item
        // Both end marks are dropped first. Enabling returns the item without them, and pausing
        // sets validTo to now. A paused rule stays in the list because isRule does not look at
        // validTo.
        const { validTo: _validTo, supersededBy: _supersededBy, ...rest } = item
        return active ? rest : { ...rest, validTo: Date.now() }
      })
      if (!(await memory.memoryPersisted())) return 'Could not update that rule.'
      return active ? 'Rule enabled.' : 'Rule paused.'
    })
  }

  const removeItem = (id: string, label: string) =>
    run(async () => {
      if (!(await memory.forgetDurably(id))) return 'Could not confirm removal.'
      // Closes an open edit of the removed item and leaves an edit of another one alone. The
      // updater form sees the edit as it is now, not as it was when the removal began.
      setEdit((current) => (current?.id === id ? null : current))
      return `${label} removed.`
    })

  async function toggleStyleOption(dimension: Dimension, value: string): Promise<void> {
    if (!enabled) return
    await run(async () => {
      // Pressing the stored value removes the preference for that dimension; pressing another
      // value saves that one.
      if (styles.some((pref) => pref.dimension === dimension && pref.value === value)) {
        const isRemoved = await style.detachStyle([dimension])
        return isRemoved ? 'Style preference removed.' : 'Could not confirm removal.'
      }
      const saved = await style.commitStyle([{ dimension, value }])
      if (saved.length === 0) return 'Could not save that preference right now.'
      dashToaster.success('Style preference saved.')
      return ''
    })
  }

  return {
    rules,
    styles,
    busy,
    note,
    draft,
    setDraft,
    edit,
    setEdit,
    addRule,
    saveEdit,
    toggleRule,
    removeItem,
    toggleStyleOption,
  }
}
