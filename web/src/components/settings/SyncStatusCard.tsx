/*
 * Shows the state of the shared sync folder as a card of ruled parts. The status comes in whole
 * and is handed down piece by piece: first the verdict with any running progress and the facts,
 * then each peer, the last pass, the malformed entries and the last error. Parts with nothing to
 * tell are left out. The wording comes from helper functions, so what stands here is choice and
 * layout, and no state is kept.
 */
import { CircleAlert, CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ContainerPassRecord, ContainerPeerStatus, ContainerStatus } from '#shared/containerSync.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import type { SyncProgressView } from '../../state/syncProgress.ts'
import { SyncMeter } from '../controls/SyncMeter.tsx'
import {
  containerStatusLine,
  lastErrorLine,
  lastPassLine,
  passFigures,
  passNotes,
  peerLine,
  peerName,
} from './syncStatusWords.ts'

/**
 * A longer list is cut without a word: of eight malformed entries the first five are shown.
 */
const MOST_MALFORMED = 5

/**
 * Keyed by the tone that the status line gives, so a new tone needs an entry here.
 */
const TONES = { ok: 'text-accent', warn: 'text-text', idle: 'text-soft' }

/** What is known of the folder shared with the phone, from its state down to what went wrong. */
export function SyncStatusCard({
  status,
  progress,
}: {
  status: ContainerStatus
  progress: SyncProgressView
}) {
  // The last pass and the last error are independent of each other: both can show at once, as when
  // a good pass was followed by a failed one.
  const { peers, ops, lastPass, lastError } = status
  return (
    <div className="grid grid-cols-1 rounded-panel border border-line bg-surface px-3 select-text">
      <Part>
        <Verdict status={status} />
        {progress.active && (
          <div>
            <p role="status">
              {progress.label ?? 'Syncing'}
              {progress.detail && ` · ${progress.detail}`}
            </p>
            <SyncMeter fraction={progress.fraction} />
          </div>
        )}
        <Facts status={status} />
      </Part>
      {peers.map((peer) => (
        <Peer key={peer.deviceId} peer={peer} />
      ))}
      {lastPass && <LastPass pass={lastPass} />}
      {ops.malformed.length > 0 && (
        <Part>
          <Fault>{ops.malformed.slice(0, MOST_MALFORMED).join('\n')}</Fault>
        </Part>
      )}
      {lastError && (
        <Part>
          <p>{lastErrorLine(lastError)}</p>
          <Fault>{lastError.message}</Fault>
        </Part>
      )}
    </div>
  )
}

/**
 * The rule is drawn above every part but the first, so parts can come and go without leaving a
 * stray line at the top.
 */
const Part = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-1 gap-2 border-line py-3 not-first:border-t">{children}</div>
)

/**
 * Takes a plain string and keeps its line breaks, which is how the malformed entries, joined by
 * newlines, each get a line.
 */
const Fault = ({ children }: { children: string }) => (
  <p className="font-mono text-small font-medium break-words whitespace-pre-wrap">{children}</p>
)

function Verdict({ status }: { status: ContainerStatus }) {
  const { tone, text, detail } = containerStatusLine(status)
  // Only the ok tone gets the tick. The warn and idle tones share the other icon and differ by
  // colour alone; the icon is hidden from screen readers, so the text has to carry the meaning.
  const Icon = tone === 'ok' ? CircleCheck : CircleAlert
  return (
    <div className="flex gap-2">
      <Icon aria-hidden className={mergeClassNames('mt-0.5 size-4 shrink-0', TONES[tone])} />
      <div className="min-w-0">
        <p className="font-medium">{text}</p>
        <p className="text-small break-words text-soft">{detail}</p>
      </div>
    </div>
  )
}

function Facts({ status }: { status: ContainerStatus }) {
  // The path that was really found comes first, then the one the user set, then the default. With
  // none of them the row is left out. The "(default)" mark goes by the configured path alone, so
  // it also shows beside a resolved path when nobody has set one.
  const folder = status.resolvedPath ?? status.configuredPath ?? status.defaultPath
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-3 text-small [&>dt]:text-soft">
      {folder && (
        <>
          <dt>Folder</dt>
          <dd className="min-w-0">
            <code className="font-mono break-all">{folder}</code>
            {status.configuredPath === null && ' (default)'}
          </dd>
        </>
      )}
      {status.protocolVersion !== null && (
        <>
          <dt>Protocol</dt>
          <dd>v{status.protocolVersion}</dd>
        </>
      )}
      <dt>This Mac</dt>
      <dd className="font-mono break-all">{status.selfDeviceId}</dd>
    </dl>
  )
}

/**
 * The device id is the key in the list above, so it has to be unique among the peers.
 */
const Peer = ({ peer }: { peer: ContainerPeerStatus }) => (
  <Part>
    <div>
      <p>{peerName(peer)}</p>
      <p className="font-mono text-small break-all text-soft">{peer.deviceId}</p>
      <p className="text-small text-soft">{peerLine(peer)}</p>
    </div>
  </Part>
)

/**
 * Labels and note texts serve as keys, so they must differ within a pass. Each figure is drawn
 * above its label by reversing the column, while the markup keeps the term before its value. A
 * pass without notes leaves an empty list, which is hidden so that it takes up no gap.
 */
const LastPass = ({ pass }: { pass: ContainerPassRecord }) => (
  <Part>
    <p>{lastPassLine(pass)}</p>
    <dl className="grid grid-cols-5 gap-2">
      {passFigures(pass).map(({ label, count }) => (
        <div key={label} className="flex flex-col-reverse">
          <dt className="text-small text-soft">{label}</dt>
          <dd className="text-words font-medium">{count}</dd>
        </div>
      ))}
    </dl>
    <ul className="text-small text-soft empty:hidden">
      {passNotes(pass).map(({ text, isError }) => (
        <li key={text} className={isError ? 'font-medium text-text' : undefined}>
          {text}
        </li>
      ))}
    </ul>
  </Part>
)
