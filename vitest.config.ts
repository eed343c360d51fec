import tailwindcss from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { chromiumPath } from './shell/host/chromiumPath.ts'
import { isMac } from './src/runtime/hostPlatform.ts'

/** For a busy machine. These end only what hangs: a test that passes waits for none of them. */
const PATIENCE = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 60_000 } } }

// Only a shell that was told so finds Homebrew's commands on Apple silicon, and none the ffmpeg that set-up has it bring.
if (isMac()) process.env.PATH += `:/opt/homebrew/bin:${import.meta.dirname}/resources/bin`

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,shell,scripts,tools,test,bench,control-plane}/**/*.test.ts'],
          exclude: ['test/app/**'],
          setupFiles: ['test/ownHome.ts', 'test/quietLog.ts'],
          execArgv: ['--import', new URL('test/sourceThreads.js', import.meta.url).href],
          ...PATIENCE,
        },
      },
      {
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          setupFiles: ['test/ownHome.ts', 'test/quietLog.ts'],
          globalSetup: 'test/app/setUp.ts',
          ...PATIENCE,
          // Each starts a server, a browser and the real engines: after all the others, and few at a time.
          sequence: { groupOrder: 2 },
          maxWorkers: 4,
        },
      },
      {
        test: {
          name: 'window',
          include: ['web/src/**/*.test.ts'],
          ...PATIENCE,
        },
      },
      {
        plugins: [tailwindcss()],
        // Found only while a test runs, a package would make its page load again.
        optimizeDeps: {
          include: [
            'clsx',
            'lucide-react',
            'radix-ui',
            'react',
            'react-dom/client',
            'react/jsx-dev-runtime',
            'tailwind-merge',
          ],
        },
        test: {
          name: 'page',
          include: ['web/src/**/*.page.test.tsx'],
          ...PATIENCE,
          // Clicks and keys wait for frames, which come late beside engines at work.
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: chromiumPath() } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 840 } }],
          },
        },
      },
    ],
  },
})
