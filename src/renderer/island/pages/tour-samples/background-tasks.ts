/*
 * Builds two invented background tasks for the tour. One is running and has a completed, a running
 * and a queued step, so those three step states can be seen together; the other is queued and has
 * no steps yet. Times are counted back from `now`, so the tasks look equally fresh whenever they
 * are made.
 */
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'
import { MINUTE, SAMPLE_HOME, SECOND } from './places.ts'

/** The sample tasks in the background. */
export function tourDemoBackgroundTasks(now: number): BackgroundTask[] {
  // Gives ISO text, not a number: with `now` at 12:00:00 UTC, `ago(4 * MINUTE)` is the text for
  // 11:56:00. An age of zero would be `now` itself, and a negative one would lie in the future.
  const ago = (age: number) => new Date(now - age).toISOString()
  return [
    {
      id: 'tour-demo-task-testflight',
      kind: 'build-project',
      provider: 'jarn',
      projectPath: `${SAMPLE_HOME}/Streaks`,
      projectName: 'Streaks',
      title: 'Ship Streaks to TestFlight',
      goal: 'Build Streaks and send it to TestFlight',
      status: 'running',
      summary: 'Archiving the build, then uploading it to App Store Connect.',
      createdAt: ago(4 * MINUTE),
      updatedAt: ago(20 * SECOND),
      steps: [
        {
          label: 'Bump the build number',
          command: 'agvtool next-version',
          status: 'completed',
          output: '',
          exitCode: 0,
        },
        {
          label: 'Archive the app',
          command: 'xcodebuild archive',
          status: 'running',
          output: '',
          exitCode: null,
        },
        {
          label: 'Upload to TestFlight',
          command: 'xcrun altool --upload-app',
          status: 'queued',
          output: '',
          exitCode: null,
        },
      ],
    },
    {
      id: 'tour-demo-task-briefing',
      kind: 'agent-task',
      provider: 'jarn',
      projectPath: `${SAMPLE_HOME}/Morning`,
      projectName: 'Morning',
      title: 'Morning inbox briefing',
      goal: 'Summarize my unread email for the morning',
      status: 'queued',
      summary: 'Waiting to read new mail and draft tomorrow’s briefing in ChatGPT.',
      createdAt: ago(MINUTE),
      updatedAt: ago(MINUTE),
      steps: [],
    },
  ]
}
