/*
 * Shows the drag card for the permission named in the address's hash, at load and after each
 * change of the hash. A hash that names no known permission leaves the page as it was.
 */
import { createRoot } from 'react-dom/client'
import { isDragPermission } from '../../shared/setup/drag-permissions.ts'
import { permissionIn } from '../../shared/setup/permission-fragment.ts'
import { initSentryRenderer } from '../shared/analytics/error-reporting.ts'
import { DragCard } from './drag-card.tsx'

initSentryRenderer('onboarding')

const root = createRoot(document.getElementById('root')!)

function draw() {
  const permission = permissionIn(location.hash)
  // The key plays the entrance again.
  if (isDragPermission(permission)) root.render(<DragCard key={permission} permission={permission} />)
}
addEventListener('hashchange', draw)
draw()
