/** The output budget of one passage's answer. */
export const MAX_TOKENS = 16384;

// A local window has to hold the answer as well, and the server's memory grows with the window. So a local model gets
// what nearly every passage needs, and more only for a passage whose answer was cut off.
const OLLAMA_EXTRACTION_OUTPUT_BUDGET = 4096;
export const OLLAMA_EXTRACTION_RETRY_OUTPUT_BUDGET = 8192;

export const ollamaOutputBudget = (budget: number): number => Math.min(budget, OLLAMA_EXTRACTION_OUTPUT_BUDGET);
export const ollamaRetryOutputBudget = (budget: number): number =>
  Math.min(budget, OLLAMA_EXTRACTION_RETRY_OUTPUT_BUDGET);
