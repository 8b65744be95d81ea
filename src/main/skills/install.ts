/*
 * Sets up the user's skills and the built-in procedures for the rest of the app. The store and the
 * skill builder share one way to get the session, and their page channels are registered when the
 * lifecycle starts. Writes from pages and from the main process both pass through changed, which
 * tells listeners once a write has succeeded. The returned object gives other areas reading,
 * creating, change notices, the worker note and the procedure checks.
 */
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { z } from 'zod'
import type { FilePicker } from '../../platform/file-picker.ts'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { type NewSkillText, SKILLS_IPC, type SkillResult } from '../../shared/ipc/skills.ts'
import { createListeners } from '../../shared/util/listeners.ts'
import type { Account } from '../account/install.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { Toolchain } from '../desktop/toolchain/toolchain.ts'
import { createDomainIpcShim } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { createSkillBuilder } from './build-skill.ts'
import { capabilityAvailability, type SkillRuntime } from './procedures/capability.ts'
import { type CatalogSkill, skillById, validatedSkillSelection } from './procedures/catalog.ts'
import { createRuntimeInspector } from './procedures/inspect-runtime.ts'
import { createSkillNote } from './procedures/worker-note.ts'
import { createSkillsStore } from './skills-store.ts'

const FILE_REQUEST = {
  title: 'Choose a skill file',
  buttonLabel: 'Add',
  filters: [{ name: 'Text', extensions: ['md', 'markdown', 'txt'] }],
}

interface SkillsAreaDeps {
  platform: Pick<Platform, 'messages' | 'filePicker' | 'os'>
  toolchain: Toolchain
  lifecycle: Lifecycle
  config: DesktopConfig
  account: Account
}

/**
 * Without a picked path the result is null. A file that can't be read rejects, and the rejection
 * reaches the caller.
 */
async function pickSkillFile(filePicker: FilePicker) {
  const [path] = await filePicker.pickFiles(FILE_REQUEST)
  return path ? { name: basename(path), content: await readFile(path, 'utf8') } : null
}

const text = z.string()
const Skill = z.object({ name: text, description: text, content: text })
const Named = z.object({ id: text })

export function installSkills({ platform, lifecycle, config, account, toolchain }: SkillsAreaDeps) {
  // Looks the session up at each call, so a sign-in after installation is seen without rebuilding
  // the store.
  const deps = { config, getCurrentSession: () => account.auth.getCurrentSession() }
  const store = createSkillsStore(deps)
  const buildSkill = createSkillBuilder(deps)
  const changes = createListeners('user skills')

  // Takes a write that is already running and returns its result unchanged. A refused write (ok is
  // false) or a rejected one emits nothing, so listeners don't reload for a change that did not
  // happen.
  async function changed<Result extends SkillResult>(write: Promise<Result>): Promise<Result> {
    const result = await write
    if (result.ok) changes.emit()
    return result
  }

  lifecycle.onStart('skills', () => {
    const { handle } = createDomainIpcShim(platform.messages, IPC_DOMAIN.memory)
    const callers = TASK_PAGES
    handle(SKILLS_IPC.list, { callers }, () => store.fetchUserSkills())
    handle(SKILLS_IPC.create, { callers, args: [Skill] }, (_event, skill) =>
      changed(store.createSkill(skill)),
    )
    // Every text may be left out, but the id must be there: an id with a new name passes, a name
    // alone does not. Extending after partial is what keeps the id required.
    handle(SKILLS_IPC.update, { callers, args: [Skill.partial().extend(Named.shape)] }, (_event, change) =>
      changed(store.updateSkill(change)),
    )
    handle(SKILLS_IPC.remove, { callers, args: [Named] }, (_event, skill) =>
      changed(store.deleteSkill(skill)),
    )
    handle(
      SKILLS_IPC.setActive,
      { callers, args: [Named.extend({ active: z.boolean() })] },
      (_event, skill) => changed(store.setSkillActive(skill)),
    )
    // Not wrapped in changed, so a build turn notifies no listener, not even one that finalizes.
    handle(
      SKILLS_IPC.build,
      { callers, args: [z.object({ description: text, buildId: text, finalize: z.boolean() }).partial()] },
      (_event, step) => buildSkill(step),
    )
    handle(SKILLS_IPC.pickFile, { callers }, () => pickSkillFile(platform.filePicker))
  })
  // Another account means other skills, so listeners are told although no skill was written.
  lifecycle.onAccountChange('skills', () => changes.emit())
  return {
    fetchUserSkills: store.fetchUserSkills,
    // Goes through changed like the page's channel, so pages and main process code cause the same
    // notice.
    createSkill: (skill: NewSkillText) => changed(store.createSkill(skill)),
    /** The listener runs after each change of a skill and of the account. */
    onUserSkillsChange: changes.add,
    /** What a background worker is told of its kind of work. */
    skillNote: createSkillNote(store.fetchUserSkills),
    /** The built-in procedures that a task can be started with. */
    procedures: {
      skillById,
      validatedSkillSelection,
      inspectSkillRuntime: createRuntimeInspector({ os: platform.os, toolchain }),
      // Only background paths are judged here. On win32 the project procedures come out as
      // unsupported-here, since their background path lists darwin alone.
      skillAvailability: (skill: CatalogSkill, runtime: SkillRuntime, execution: 'isolated-background') =>
        capabilityAvailability(skill.capability, runtime, execution),
    },
  }
}
