/** What tools ask about the selection, kept ready because every button asks on every refresh. */
export interface SelectionStatistics {
  selectedCount: number;
  meshSelected: boolean;
  profileSelected: boolean;
  groupsSelected: boolean;
  regionSelected: boolean;
  verticesSelected: boolean;
  edgesSelected: boolean;
  facesSelected: boolean;
  polygonsSelected: boolean;
  partsSelected: boolean;
  arcsSelected: boolean;
  splinesSelected: boolean;
  /** Of the first selected object. */
  meshComplexity: number;
  profileComplexity: number;
}

export const emptyStatistics = (): SelectionStatistics => ({
  selectedCount: 0,
  meshSelected: false,
  profileSelected: false,
  groupsSelected: false,
  regionSelected: false,
  verticesSelected: false,
  edgesSelected: false,
  facesSelected: false,
  polygonsSelected: false,
  partsSelected: false,
  arcsSelected: false,
  splinesSelected: false,
  meshComplexity: 0,
  profileComplexity: 0,
});
