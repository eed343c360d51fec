/** Stands with every analysis. What another version heard counts as not analysed, so a new one listens to everything again. */
export const ANALYZER_VERSION = 'soundanalysis-v5'
