import tailwindcss from '@tailwindcss/vite'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { chromiumPath } from './test/chromium.ts'

export default defineConfig({
  test: {
    silent: 'passed-only',
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,shell,scripts,tools,test,bench,control-plane}/**/*.test.ts'],
          exclude: ['test/app/**'],
          setupFiles: ['test/ownHome.ts'],
          testTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          setupFiles: ['test/ownHome.ts'],
          globalSetup: 'test/app/setUp.ts',
          // For a busy machine: none of them waits for the clock.
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 30_000 } },
        },
      },
      {
        test: {
          name: 'window',
          include: ['web/src/**/*.test.ts'],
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
