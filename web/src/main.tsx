import './styles/index.css'
// Listens from the start, for a request that comes before the notebook is there.
import './state/newRecordingLatch.ts'
import { createRoot } from 'react-dom/client'
import { AppRoot } from './AppRoot.tsx'

const root = document.getElementById('root')
if (root) createRoot(root).render(<AppRoot />)
