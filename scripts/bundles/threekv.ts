import '../../kernel/threekv';
