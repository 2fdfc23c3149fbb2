export interface ConsolidationWorkload {
  /** Pending candidates that name an entity. */
  eligible: number;
  /** Groups of look-alike names among them: one question to a model each. */
  clusters: number;
}

export interface ConsolidationSummary extends ConsolidationWorkload {
  /** New candidates, each in the place of two or more. */
  consolidated: number;
  superseded: number;
  /** The new candidates by their type. */
  byType: Record<string, number>;
  /** Groups that the model would have merged, had none of their entries been ruled on, edited or read anew meanwhile. */
  changedMeanwhile: number;
  /** Clusters for which no usable answer came. Their members are pending as before. */
  unresolved: number;
}
