/*
 * Checks which category an ask gets and which source decided it, then how stored category fields
 * are cleaned. Many rows in the table supply two competing facts, so a change in the order of
 * sources or patterns shows up as a different category or source.
 */
import { expect, it } from 'vitest'
import { resolveTaskCategory, type TaskFacts, taskCategoryFields } from './task-category.ts'

// 'ledgerly' is no known service, so that row falls through from the route to the word 'invoice'.
// 'say hi there' stays 'other' because small talk must begin the ask, and 'replay' does not count
// as 'play', which leaves the decision to the app.
it.each<[TaskFacts, string, string]>([
  [{ router: 'Notes tasks', route: 'git' }, 'notes_tasks', 'router'],
  [{ router: 'gardening', route: 'connector', reason: 'gmail-search' }, 'email', 'route'],
  [{ route: 'connector', reason: 'stripe-analytics' }, 'analytics', 'route'],
  [{ route: 'connector', reason: 'ledgerly-read', ask: 'my invoice' }, 'finance', 'keywords'],
  [{ route: 'local-open', reason: 'clock' }, 'quick_answer', 'route'],
  [{ route: 'local-open', reason: 'debug-page' }, 'code', 'route'],
  [{ route: 'local-open', reason: 'safari' }, 'apps', 'route'],
  [{ route: 'recipe:anything' }, 'code', 'route'],
  [{ route: 'Plan-Day ' }, 'calendar', 'route'],
  [{ ask: 'Tile my mail', app: { name: 'Slack' } }, 'window_layout', 'keywords'],
  [{ ask: 'What’s the difference between these files?' }, 'explain', 'keywords'],
  [{ ask: 'How does this thing work' }, 'explain', 'keywords'],
  [{ ask: 'reply to her last mail' }, 'email', 'keywords'],
  [{ ask: 'join my call' }, 'meetings', 'keywords'],
  [{ ask: 'go to the page at example.org please' }, 'browse', 'keywords'],
  [{ ask: 'Hi there' }, 'smalltalk', 'keywords'],
  [{ ask: 'say hi there' }, 'other', 'none'],
  [{ ask: 'open Spotify' }, 'media', 'keywords'],
  [{ ask: 'open the notes app' }, 'notes_tasks', 'keywords'],
  [{ ask: 'Please quit the Clock app.' }, 'apps', 'keywords'],
  [{ ask: 'replay it', app: { bundle: 'com.apple.Safari' } }, 'browse', 'app'],
  [{ ask: '…', app: { bundle: 'com.example.x', name: 'Numbers' } }, 'spreadsheets', 'app'],
  [{}, 'other', 'none'],
])('puts %j in category %s by its %s', (facts, category, source) => {
  // The family is not compared here; it follows from the category.
  expect(resolveTaskCategory(facts)).toMatchObject({ task_category: category, task_category_source: source })
})

// An unknown source becomes 'none' but keeps the category, whereas an unknown category empties the
// whole result.
it('passes on only categories that exist', () => {
  expect(taskCategoryFields({ task_category: 'code', task_category_source: 'guess' })).toEqual({
    task_category: 'code',
    task_family: 'create',
    task_category_source: 'none',
  })
  expect(taskCategoryFields({ task_category: 'toString' })).toEqual({})
  expect(taskCategoryFields(undefined)).toEqual({})
})
