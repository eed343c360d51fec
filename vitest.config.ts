import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,shell,scripts,tools,test,bench,control-plane}/**/*.test.ts'],
          setupFiles: ['test/ownHome.ts'],
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'window',
          include: ['web/src/**/*.test.ts'],
        },
      },
    ],
  },
})
