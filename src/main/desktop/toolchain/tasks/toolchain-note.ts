/*
 * Turns a toolchain probe and a few facts about the project into one paragraph of instructions for
 * a worker. Sentences are collected in a fixed order, with false or undefined standing for those
 * that do not apply, and the falsy ones are dropped before joining. Nothing is probed here, so the
 * text is as current as the probe passed in.
 */
import { type ProbedTool, type ToolchainProbe, VERSIONED_TOOLS } from '../probe.ts'
import type { PackageManagerPlan } from './package-manager.ts'

const LOW_DISK_BYTES = 5e9
const LOW_DISK =
  ', which is low: avoid large installs and builds unless the goal needs them, and say so if one fails for space'

interface ProjectFacts {
  packageManager?: PackageManagerPlan
  /**
   * Undefined means not known and adds no sentence; false is what triggers the advice to install.
   */
  dependenciesInstalled?: boolean
  /** The task's copy links the node_modules of the user's project. */
  dependenciesLinked?: boolean
  expo?: readonly string[]
}

/**
 * Gives "node 20.11.1 (nvm)" for a tool at /u/.nvm/bin/node, and "Homebrew missing" for brew
 * without a path.
 */
function described(name: string, { path, version }: ProbedTool): string {
  const shown = name === 'brew' ? 'Homebrew' : name
  if (!path) return `${shown} missing`
  // The pattern has two groups, for folder names with and without a leading dot. One of them stays
  // undefined on a match, so the first filled one is taken.
  const manager = /\/(?:\.(nvm|volta|asdf)|(mise|fnm))\//.exec(path)?.slice(1).find(Boolean)
  return [shown, version, manager && `(${manager})`].filter(Boolean).join(' ')
}

/**
 * The second entry is falsy unless the probe marked the manager as missing, and the caller's
 * filter then removes it.
 */
function managerSentences({ manager, source, install, test }: PackageManagerPlan, { tools }: ToolchainProbe) {
  return [
    `This project uses ${manager} (${source}): install with ${manager} ${install.join(' ')}, run a script with ${manager} run <script>, test one file with ${manager} ${test('<file>').join(' ')}.`,
    tools[manager]?.missing && `${manager} is not installed: ${tools[manager].installHint}`,
  ]
}

/** The paragraph about this computer in a background worker's first message. It begins with a space. */
export function toolchainNote(probe: ToolchainProbe, facts: ProjectFacts = {}): string {
  const { tools, freeDiskBytes: free } = probe
  // A name the probe has no entry for is left out, while a tool it looked for and did not find is
  // listed as missing.
  const list = VERSIONED_TOOLS.flatMap((name) => (tools[name] ? described(name, tools[name]) : []))
  // The comparisons with false are strict, because undefined means the probe could not tell, and
  // no claim is made then. Free space is compared with undefined so that 0 bytes is still
  // reported. The low-disk test uses the exact number, not the rounded one: 4.96e9 bytes reads
  // "5.0 GB" and still counts as low.
  const sentences = [
    `This Mac's tools, checked at task start: ${list.join(', ')}.`,
    probe.commandLineTools === false &&
      "Apple's Command Line Tools are not installed, so git and python3 are unavailable until the user runs xcode-select --install.",
    probe.admin === false &&
      'This is a standard (non-admin) account: never suggest sudo or admin-only installers.',
    probe.managed &&
      'This Mac is managed by an organization; an install or a blocked command may need its IT team.',
    free !== undefined && `Free disk: ${(free / 1e9).toFixed(1)} GB${free < LOW_DISK_BYTES ? LOW_DISK : ''}.`,
    ...(facts.packageManager ? managerSentences(facts.packageManager, probe) : []),
    facts.dependenciesLinked
      ? "node_modules is linked from the user's project, so builds and tests can run now. Before the first command that may write, Jarn turns the link into this task's own copy, so installs, caches and edits there never reach the user's project."
      : facts.dependenciesInstalled === false &&
        "Dependencies are not installed in this copy (no node_modules). Install them once with the project's package manager before a build or test that needs them.",
    ...(facts.expo ?? []),
    'A command whose tool is missing returns {missing, installHint}: tell the user what is missing and how to get it, and use another installed tool when one can do the job. Never call a missing tool "could not start".',
  ]
  return ` ${sentences.filter(Boolean).join(' ')}`
}
