import {
  classifierFor,
  extractorFor,
  inferenceEngineFor,
  placeAlignerFor,
  relationExtractorFor,
  resolverFor,
} from '../../services/lanes/ingestEngines';

/** The six reading lanes, each with its factory and the class that it has to build for the local server. */
export const LOCAL_ENGINES = [
  { lane: 'triage', build: classifierFor, className: 'OllamaBatchClassifier' },
  { lane: 'extraction', build: extractorFor, className: 'OllamaBatchExtractor' },
  { lane: 'consolidation', build: resolverFor, className: 'OllamaEntityResolver' },
  { lane: 'inference', build: inferenceEngineFor, className: 'OllamaInferenceEngine' },
  { lane: 'map-relations', build: relationExtractorFor, className: 'OllamaRelationExtractor' },
  { lane: 'place-align', build: placeAlignerFor, className: 'OllamaPlaceNameAligner' },
];
