import type { ComponentType } from 'react';
import { RecordHeading } from '@/ui/page/RecordHeading';
import type { ListContext } from './types';

/**
 * Returns a component for `headers` that shows whose rows these are: title and code of a record. It shows nothing if
 * there are none.
 */
export const createHeading = <L,>(
  describeRecord: (list: ListContext<L>) => [title: string | undefined, code?: string] | undefined,
): ComponentType<{ list: ListContext<L> }> =>
  function Heading({ list }) {
    const [title, code] = describeRecord(list) ?? [];
    return <RecordHeading title={title} code={code} />;
  };
