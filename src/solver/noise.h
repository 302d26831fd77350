// How far a number may be off and still be what was meant. Decimals, roots and functions leave
// noise in doubles; every limit up to which the solver takes something for noise stands here.
#pragma once

namespace kx::solver {

// Shares of a value, each wider than the one before it. The first is DBL_EPSILON, its last bit.

/// One or two operations leave no more: the last 2 bits.
inline constexpr double noiseOfFewSteps = 0x1p-50;
/// The last 4 bits of a root, a function's value or a large power may be made up.
inline constexpr double noiseOfInexactValues = 0x1p-48;
/// Two ways to compute the same differ by more, but hardly in the 14th digit.
inline constexpr double noiseOfComputing = 1e-14;
/// An inexact value that a mantissa of few digits comes so close to is that mantissa.
inline constexpr double noiseOfMantissas = 1e-13;
/// Who writes down a long result stops after 12 digits.
inline constexpr double noiseOfWriting = 1e-12;
/// An inverse rule, as a logarithm for an exponent, multiplies the noise that it is given.
inline constexpr double noiseOfSolving = 1e-9;

// Sizes, from the smallest up.

/// What is left beside numbers of everyday size. A little less than 10⁻¹², which may be meant.
inline constexpr double negligible = 1e-12f;
/// From a whole number, where only whole numbers make sense: they have been through a float.
inline constexpr double wholeNumberTolerance = 1e-6;
/// From this size on, what looks like the noise of a value may well be meant.
inline constexpr double largestCleanedValue = 1e9;
/// A double holds no larger power of ten exactly.
inline constexpr double largestExactPower = 1e22;

}  // namespace kx::solver
