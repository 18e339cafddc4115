// Stands for optional packages that the client does without. The packages that try to load them expect a failure.
throw new Error('This package does not belong to the client.');
