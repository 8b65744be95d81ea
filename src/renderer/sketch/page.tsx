/*
 * Sets up error reporting before the window renders, and hands on the topic from the query string,
 * null without one.
 */
import { createRoot } from 'react-dom/client'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { SketchWindowApp } from './sketch-window.tsx'

initSentryRenderer('sketch')

createRoot(document.getElementById('root')!).render(
  <SketchWindowApp firstTopic={new URLSearchParams(location.search).get('topic')} />,
)
