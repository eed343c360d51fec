// On a Mac macOS's own classifier answers, in the place of the portable program beside this one.
// Use: soundclassify <file.wav> [--floor <lowest score>] [--top <most labels in a frame>]
import CoreMedia
import Foundation
import SoundAnalysis

func fail(_ reason: String) -> Never {
  FileHandle.standardError.write(Data("\(reason)\n".utf8))
  exit(1)
}

func number(after option: String, in arguments: [String]) -> Double? {
  guard let place = arguments.firstIndex(of: option), place + 1 < arguments.count else { return nil }
  return Double(arguments[place + 1])
}

struct Frame: Encodable {
  let time: Double
  let labels: [String: Double]
}

final class Listener: NSObject, SNResultsObserving {
  let floor: Double
  let top: Int
  var frames: [Frame] = []
  var failure: Error?

  init(floor: Double, top: Int) {
    self.floor = floor
    self.top = top
  }

  func request(_ request: SNRequest, didProduce result: SNResult) {
    guard let heard = result as? SNClassificationResult else { return }
    let surest = heard.classifications
      .filter { $0.confidence >= floor }
      .sorted { $0.confidence > $1.confidence }
      .prefix(top)
    let labels = Dictionary(surest.map { ($0.identifier, $0.confidence) }, uniquingKeysWith: max)
    frames.append(Frame(time: heard.timeRange.start.seconds, labels: labels))
  }

  func request(_ request: SNRequest, didFailWithError error: Error) {
    failure = error
  }
}

let arguments = Array(CommandLine.arguments.dropFirst())
guard let path = arguments.first, !path.hasPrefix("--") else {
  fail("Use: soundclassify <file.wav> [--floor <lowest score>] [--top <most labels in a frame>]")
}
let listener = Listener(
  floor: number(after: "--floor", in: arguments) ?? 0,
  top: Int(number(after: "--top", in: arguments) ?? 1000))
do {
  let analyzer = try SNAudioFileAnalyzer(url: URL(fileURLWithPath: path))
  try analyzer.add(SNClassifySoundRequest(classifierIdentifier: .version1), withObserver: listener)
  analyzer.analyze()
  if let failure = listener.failure { throw failure }
  FileHandle.standardOutput.write(try JSONEncoder().encode(listener.frames))
} catch {
  fail(error.localizedDescription)
}
