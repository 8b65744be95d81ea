/** Procedures that a task can be given. None can be chosen until they exist. */
export const skills = {
  readSkillRuntime: async () => ({
    authenticated: false,
    online: true,
    desktopAvailable: false,
    connections: {},
    permissions: [],
    desktopControlAvailable: false,
    foregroundBrowserAvailable: false,
  }),
  inspectSkillRuntime: async () => null,
  validatedSkillSelection: () => undefined,
  skillById: () => undefined,
  skillAvailability: () => ({ status: '', nextStep: '' }),
}
