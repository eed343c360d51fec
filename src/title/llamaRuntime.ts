import type { ChatModelResponse, LlamaGrammar } from 'node-llama-cpp'
import { errorMessage } from '../shared/errorMessage.ts'
import { fitPrompt } from './fitPrompt.ts'
import {
  type AnswerSchema,
  type LocalJsonReply,
  LocalTitleUnavailableError,
  type TitleModelRequest,
} from './titleBackend.ts'

const CONTEXT_TOKENS = 2048

export interface LlamaReply extends LocalJsonReply {
  inputTokens: number
  outputTokens: number
}

async function startRuntime() {
  try {
    // Not installed everywhere, and slow to load.
    const library = await import('node-llama-cpp')
    // The library knows best, except for the tiny models of tests: there, more threads than one wait for each other.
    const maxThreads = Number(process.env.PELLUCRANE_TITLE_THREADS)
    const llama = await library.getLlama({ build: 'never', ...(maxThreads > 0 && { maxThreads }) })
    return { ...library, llama }
  } catch (error) {
    const message = `The on-device model runtime couldn't start: ${errorMessage(error)}`
    throw new LocalTitleUnavailableError('runtime-missing', message)
  }
}

/** A model that thinks in spite of all shows it in its answer. */
function textOf(item: ChatModelResponse['response'][number]) {
  if (typeof item === 'string') return item
  if (item.type !== 'segment') return ''
  return item.segmentType === 'thought' ? `<think>${item.text}</think>` : item.text
}

/** The model in this process's memory. It can be asked one question at a time. */
export async function loadLlamaRuntime(modelPath: string) {
  const { llama, LlamaChatSession, QwenChatWrapper } = await startRuntime()
  const load = async () => {
    const model = await llama.loadModel({ modelPath })
    const context = await model.createContext({ contextSize: CONTEXT_TOKENS, sequences: 1 })
    return { model, context, sequence: context.getSequence() }
  }
  const { model, context, sequence } = await load().catch(async (error: unknown) => {
    await llama.dispose().catch(() => {})
    const message = `The title model couldn't be loaded: ${errorMessage(error)}`
    throw new LocalTitleUnavailableError('load-failed', message)
  })

  // Few tokens are left for the answer, none of them for thinking.
  const chatWrapper = new QwenChatWrapper({ thoughts: 'discourage' })

  const grammars = new Map<string, LlamaGrammar>()
  async function grammarFor(schema: AnswerSchema) {
    const key = JSON.stringify(schema)
    const grammar = grammars.get(key) ?? (await llama.createGrammarForJsonSchema(schema))
    grammars.set(key, grammar)
    return grammar
  }

  /** Of what doesn't fit, the library would drop the beginning, where the question stands. */
  const fits = (systemPrompt: string, maxTokens: number) => (userPrompt: string) => {
    const { contextText } = chatWrapper.generateContextState({
      chatHistory: [
        { type: 'system', text: systemPrompt },
        { type: 'user', text: userPrompt },
        { type: 'model', response: [] },
      ],
    })
    return contextText.tokenize(model.tokenizer).length + maxTokens < sequence.contextSize
  }

  return {
    async ask(request: TitleModelRequest, signal?: AbortSignal): Promise<LlamaReply> {
      const { systemPrompt, jsonSchema, maxTokens } = request
      const started = Date.now()
      const before = sequence.tokenMeter.getState()
      const session = new LlamaChatSession({ contextSequence: sequence, chatWrapper, systemPrompt })
      try {
        const { response } = await session.promptWithMeta(fitPrompt(request, fits(systemPrompt, maxTokens)), {
          grammar: await grammarFor(jsonSchema),
          temperature: 0,
          maxTokens,
          budgets: { thoughtTokens: 0 },
          ...(signal && { signal }),
        })
        const { usedInputTokens, usedOutputTokens } = sequence.tokenMeter.diff(before)
        return {
          raw: response.map(textOf).join(''),
          latencyMs: Date.now() - started,
          inputTokens: usedInputTokens,
          outputTokens: usedOutputTokens,
        }
      } finally {
        session.dispose()
        // Else the next take's title could speak of this one.
        await sequence.clearHistory()
      }
    },

    async release() {
      await context.dispose()
      await model.dispose()
      await llama.dispose()
    },
  }
}

export type LlamaRuntime = Awaited<ReturnType<typeof loadLlamaRuntime>>
