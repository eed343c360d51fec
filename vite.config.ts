/*
 * Builds the page under web into web/dist, emptied first, with Tailwind, for Chrome 130.
 */
import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import { defineConfig } from 'vite'

export default defineConfig({
  root: fileURLToPath(new URL('./web', import.meta.url)),
  plugins: [tailwindcss()],
  build: { outDir: 'dist', emptyOutDir: true, target: 'chrome130' },
})
