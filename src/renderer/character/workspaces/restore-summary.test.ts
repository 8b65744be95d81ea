/*
 * Compares whole sentences, since the wording is the result. The first table varies the tally and
 * passes no window report; the second keeps the tally at one app and varies the report, so
 * everything after the fixed opening comes from the windows.
 */
import { expect, test } from 'vitest'
import type { WorkspaceGeometryReport } from '../../../shared/workspaces/workspaces.ts'
import { testReport, testWorkspace } from './restore.testing.ts'
import { type RestoreTally, restoreSummary } from './restore-summary.ts'

/**
 * Zero for everything, so that a row lists just the counts it is about.
 */
const nothing = { appsOpened: 0, tabsOpened: 0, terminalsOpened: 0, terminalsSkipped: 0, appsFailed: [] }

test.each<[Partial<RestoreTally>, string]>([
  [{ appsOpened: 2, tabsOpened: 1 }, 'Your Thesis workspace is back: 2 apps and 1 tab.'],
  [
    { appsFailed: ['Notes', 'Mail'], terminalsSkipped: 1 },
    'I could not reopen anything from your Thesis workspace. I could not open Notes and Mail. One terminal stayed closed, so open one yourself if you need it.',
  ],
  [
    { terminalsOpened: 1, terminalsSkipped: 2 },
    'Your Thesis workspace is back: 1 terminal. 2 terminals stayed closed, so open one yourself if you need it.',
  ],
])('summarises %j', (tally, line) => {
  // The report is null here, yet no line about missing window positions is expected, so this
  // relies on testWorkspace marking the geometry as captured by default.
  expect(restoreSummary(testWorkspace('Thesis'), { ...nothing, ...tally }, null)).toBe(line)
})

// Each expected line starts with a space because it is appended to the opening sentence. Several
// rows have an application in two lists to fix which one wins: Mail, missing and on another
// desktop, is told only as the latter; Notes, missing and imprecise, is told only as not placed.
// The empty name beside "Studio" switches the sentence to one without names.
test.each<[Partial<WorkspaceGeometryReport> | null, string]>([
  [{}, ' Windows are back where you had them.'],
  [null, ' This one was saved without window positions, so nothing was moved.'],
  [
    { available: false },
    ' I could not move the windows this time, so the layout is wherever your Mac put it.',
  ],
  [
    { wanted: 5, applied: 3, missing: ['Mail'], otherSpace: ['Mail'] },
    ' 3 of 5 windows are back where you had them. Mail is on another desktop, so I left it there.',
  ],
  [
    { applied: 0, missing: ['Mail', 'Notes'], imprecise: ['Notes', 'Music'] },
    ' 0 of 2 windows are back where you had them. I could not place Mail and Notes, so they are wherever your Mac put them. Music would not take the exact size, so it is close but not identical.',
  ],
  [
    { displaysMissing: ['Studio'], displaysMissingWindows: 1, adapted: 1 },
    ' Windows are back where you had them. Your Studio is not connected, so its window is on this screen for now.',
  ],
  [
    { displaysMissing: ['Studio', ''], displaysMissingWindows: 2 },
    ' Windows are back where you had them. Some of your screens are not connected, so their 2 windows are on this screen for now.',
  ],
  [
    { adapted: 2 },
    ' Windows are back where you had them. 2 windows belonged on a screen you do not have connected, so they are resized onto this one.',
  ],
])('reports the outcome for the windows: %j', (report, line) => {
  // Keeps the flag in step with the row: only the null row is a workspace saved without positions.
  const workspace = testWorkspace('Thesis', { geometryCaptured: report !== null })
  // An empty object is truthy and becomes a default report, while null passes through unchanged.
  const summary = restoreSummary(workspace, { ...nothing, appsOpened: 1 }, report && testReport(report))
  expect(summary).toBe(`Your Thesis workspace is back: 1 app.${line}`)
})
