// On a Mac macOS's own recogniser answers, in the place of the portable program beside this one.
// Use: speechtranscribe <audio file>
import AVFoundation
import CoreMedia
import Foundation
import Speech

struct Word: Encodable {
  let text: String
  let start: Double?
  let end: Double?
  let confidence: Double?
}

struct Passage: Encodable {
  let text: String
  let start: Double
  let end: Double
  let words: [Word]
}

struct Transcript: Encodable {
  let text: String
  let locale: String
  let results: [Passage]
}

func hear(_ path: String, with transcriber: SpeechTranscriber) async throws -> [Passage] {
  async let heard = transcriber.results.reduce(into: [Passage]()) { passages, result in
    guard result.isFinal else { return }
    let words = result.text.runs.map { run in
      Word(
        text: String(result.text[run.range].characters), start: run.audioTimeRange?.start.seconds,
        end: run.audioTimeRange?.end.seconds, confidence: run.transcriptionConfidence)
    }
    let (text, start, end) = (String(result.text.characters), result.range.start, result.range.end)
    passages.append(Passage(text: text, start: start.seconds, end: end.seconds, words: words))
  }
  let analyzer = SpeechAnalyzer(modules: [transcriber])
  let last = try await analyzer.analyzeSequence(from: AVAudioFile(forReading: URL(fileURLWithPath: path)))
  if let last {
    try await analyzer.finalizeAndFinish(through: last)
  } else {
    await analyzer.cancelAndFinishNow()
  }
  return try await heard
}

func end(_ code: Int32, _ reason: String) -> Never {
  FileHandle.standardError.write(Data("\(reason)\n".utf8))
  exit(code)
}

// 2 tells the app that this Mac can't recognise speech, which is no fault.
guard CommandLine.arguments.count == 2 else { end(1, "usage: speechtranscribe <audio file>") }
guard SpeechTranscriber.isAvailable else { end(2, "this Mac has no on-device speech recogniser") }
// The current locale speaks a language of the program's own bundle, and this one has none.
let language = Locale.preferredLanguages.first ?? Locale.current.identifier
guard let locale = await SpeechTranscriber.supportedLocale(equivalentTo: Locale(identifier: language)) else {
  end(2, "no on-device speech recogniser for \(language)")
}
let transcriber = SpeechTranscriber(
  locale: locale, transcriptionOptions: [], reportingOptions: [],
  attributeOptions: [.audioTimeRange, .transcriptionConfidence])
do {
  // The first time macOS fetches the language's model.
  try await AssetInventory.assetInstallationRequest(supporting: [transcriber])?.downloadAndInstall()
} catch { end(2, "the speech model can't be fetched: \(error.localizedDescription)") }
do {
  let results = try await hear(CommandLine.arguments[1], with: transcriber)
  let text = results.map(\.text).joined()
  let encoder = JSONEncoder()
  // A time that macOS doesn't know is no number, and must not cost the words.
  encoder.nonConformingFloatEncodingStrategy = .convertToString(positiveInfinity: "", negativeInfinity: "", nan: "")
  let answer = try encoder.encode(Transcript(text: text, locale: locale.identifier(.bcp47), results: results))
  FileHandle.standardOutput.write(answer)
} catch { end(1, error.localizedDescription) }
