import { VirtualList, type VirtualListProps } from '../../shared/lists/VirtualList';

/** A list in the column beside a map. Its rows reach into the column's padding, so their words line up with its headings. */
export const PanelList = <Row,>(list: VirtualListProps<Row>) =>
  list.rows.length > 0 && (
    <div className="-mx-3 border-t border-border">
      <VirtualList rowRem={4} {...list} />
    </div>
  );
