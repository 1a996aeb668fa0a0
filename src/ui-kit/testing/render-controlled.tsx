import { type ReactNode, useState } from 'react';
import { render } from 'vitest-browser-react';

interface OwnerProps<Value> {
  initialValue: Value;
  reports: Value[];
  control: (value: Value, onChange: (value: Value) => void) => ReactNode;
}

function Owner<Value>({ initialValue, reports, control }: OwnerProps<Value>) {
  const [value, setValue] = useState(initialValue);
  return control(value, (next) => {
    reports.push(next);
    setValue(next);
  });
}

/** Renders a control that gets back every value it reports. Returns the list of reports, which keeps growing. */
export async function renderControlled<Value>(
  initialValue: Value,
  control: OwnerProps<Value>['control'],
): Promise<Value[]> {
  const reports: Value[] = [];
  await render(<Owner initialValue={initialValue} reports={reports} control={control} />);
  return reports;
}
