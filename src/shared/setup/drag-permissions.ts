/** The permissions whose lists in System Settings take an app that is dropped on them. */
const DRAG_PERMISSIONS = ['ax', 'screen'] as const
export type DragPermission = (typeof DRAG_PERMISSIONS)[number]

export const isDragPermission = (value: unknown): value is DragPermission =>
  (DRAG_PERMISSIONS as readonly unknown[]).includes(value)
