import { defineConfig } from 'vitest/config'

const everywhere = ['**/node_modules/**', 'dist/**']

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{contracts,bridge,main,renderer,scripts}/**/*.test.ts', 'tests/journeys/*.test.ts'],
          exclude: everywhere,
          // On a busy machine, pictures and processes take several times as long.
          testTimeout: 90_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/*.journey.ts'],
          exclude: everywhere,
          testTimeout: 120_000,
          hookTimeout: 60_000,
          // On a busy machine, a window takes longer than the usual second.
          expect: { poll: { timeout: 15_000 } },
          // A window that loses a race with a busy machine gets another try. What is broken fails twice.
          retry: 1,
          // Real windows share one display and its keyboard focus.
          fileParallelism: false,
        },
      },
    ],
  },
})
